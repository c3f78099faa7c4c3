// Stores the app's files on the device, so that it starts offline. The build fills in the following two
// constants.
const version = '__VERSION__'
const files = __FILES__

const cacheName = `app-${version}`
/** Under which name each file is stored, by its path. The name changes with the file's content. */
const names = new Map(Object.values(files).flatMap(list => list.map(name => [pathOf(name), name])))

addEventListener('install', event => event.waitUntil(keepFirst()))
addEventListener('activate', event => event.waitUntil(dropOldVersions()))
addEventListener('message', event => event.waitUntil(keepLater()))
addEventListener('fetch', event => {
  const { method, url } = event.request
  const { origin, pathname } = new URL(url)
  const isOurs = names.has(pathname) || pathname.startsWith('/assets/')
  if (method === 'GET' && origin === location.origin && isOurs) {
    event.respondWith(answer(event.request, pathname))
  }
})

async function keepFirst() {
  const cache = await caches.open(cacheName)
  try {
    const page = names.get('/')
    await Promise.all(files.first.map(name => name !== page && keep(cache, name)))
    // Comes last, since it tells that a version is complete.
    await keep(cache, page)
  } catch (error) {
    await caches.delete(cacheName)
    throw error
  }
  // Open pages continue with their version's files, which are kept until the next update.
  await skipWaiting()
}

/** Stores the remaining files one by one with low priority. Missing ones are loaded at the next start. */
async function keepLater() {
  if (navigator.connection?.saveData) return
  const cache = await caches.open(cacheName)
  const kept = new Set((await cache.keys()).map(({ url }) => new URL(url).pathname))
  for (const name of files.later) {
    if (!kept.has(pathOf(name))) await keep(cache, name, 'low')
  }
}

/** Stores a file. If it hasn't changed, it is copied from the previous version. */
async function keep(cache, name, priority = 'auto') {
  // The version itself may be installed again, when only this script has changed.
  if (await cache.match(name)) return
  const known = await caches.match(name)
  if (known) {
    await cache.put(name, known)
    return
  }
  const path = pathOf(name)
  const response = await fetch(path, { cache: path === name ? 'default' : 'no-cache', priority })
  if (!response.ok) throw new Error(`${path} answers ${response.status}`)
  await store(cache, name, response)
}

/**
 * Stores what was loaded under the name of its own content, which may be another one: a newer version was published
 * meanwhile, or a proxy compresses pictures.
 */
async function store(cache, name, response) {
  const [path, hash] = name.split('?')
  if (path === '/') return cache.put(name, await withoutPreloads(response))
  await cache.put(hash ? `${path}?${await hashOf(response.clone())}` : name, response)
}

/** The same as in the build (`scripts/offline.ts`). */
async function hashOf(response) {
  const hash = await crypto.subtle.digest('SHA-256', await response.arrayBuffer())
  const start = Array.from(new Uint8Array(hash, 0, 4))
  return start.map(byte => byte.toString(16).padStart(2, '0')).join('')
}

/** Names are like "/assets/talk-PHHa4Wx5.js" or "/icons/icon.svg?5f1c09ab". */
function pathOf(name) {
  return name.split('?')[0]
}

/** Removes the preload links. They speed up a first visit, but would delay the home screen later. */
async function withoutPreloads(response) {
  const page = (await response.text()).replace(/<link rel="(module)?preload"[^>]*>\s*/g, '')
  // If another version was published meanwhile, its page would stay empty offline.
  const isOther = page.match(/(?<=")\/assets\/[^"]+/g)?.some(path => !names.has(path))
  if (isOther) throw new Error('The page belongs to another version')
  const headers = new Headers(response.headers)
  for (const name of ['content-encoding', 'content-length']) headers.delete(name)
  return new Response(page, { headers })
}

/** Keeps the previous version for open pages. Installations that were interrupted have left a part of one. */
async function dropOldVersions() {
  const names = await caches.keys()
  const others = names.filter(name => name.startsWith('app-') && name !== cacheName)
  let previous
  for (const name of others) {
    if (await caches.match('/', { cacheName: name, ignoreSearch: true })) previous = name
  }
  await Promise.all(others.map(name => name !== previous && caches.delete(name)))
  await clients.claim()
}

async function answer(request, path) {
  const cache = await caches.open(cacheName)
  const name = names.get(path) ?? path
  const kept = (await cache.match(name)) ?? (await caches.match(name))
  if (kept) return kept
  const loading = load(request, cache, name)
  // Until the right file is stored, another one from this path will do.
  const any = { ignoreSearch: true }
  const other = (await cache.match(path, any)) ?? (await caches.match(path, any))
  if (!other) return loading
  loading.catch(() => {}) // There is no network.
  return other
}

async function load(request, cache, name) {
  const response = await fetch(request)
  if (response.ok && names.has(pathOf(name))) {
    store(cache, name, response.clone()).catch(console.warn)
  }
  return response
}
