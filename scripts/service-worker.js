// Stores the app's files on the device, so that it starts offline. The build fills in the following two
// constants.
const version = '__VERSION__'
const files = __FILES__

const cacheName = `app-${version}`
const all = new Set(Object.values(files).flat())

/**
 * A new version takes over as soon as this one has no work. In Chromium, a page that was answered just before
 * sometimes stays empty, so this one goes on until the page has surely arrived.
 */
const deliveryMs = 5000

addEventListener('install', event => event.waitUntil(keepFirst()))
addEventListener('activate', event => event.waitUntil(dropOldVersions()))
addEventListener('message', event => event.waitUntil(keepLater()))
addEventListener('fetch', event => {
  const { method, mode, url } = event.request
  const { origin, pathname } = new URL(url)
  const isOurs = all.has(pathname) || pathname.startsWith('/assets/')
  if (method === 'GET' && origin === location.origin && isOurs) {
    event.respondWith(answer(event.request, pathname))
    if (mode === 'navigate') event.waitUntil(new Promise(done => setTimeout(done, deliveryMs)))
  }
})

async function keepFirst() {
  const cache = await caches.open(cacheName)
  try {
    await Promise.all(files.first.map(path => keep(cache, path)))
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
  for (const path of files.later) {
    if (!(await cache.match(path))) await keep(cache, path, 'low')
  }
}

/** Files with a hash in their name never change, so they are copied from the previous version. */
async function keep(cache, path, priority = 'auto') {
  const isHashed = path.startsWith('/assets/')
  const known = isHashed ? await caches.match(path) : undefined
  const response =
    known ?? (await fetch(path, { cache: isHashed ? 'default' : 'no-cache', priority }))
  if (!response.ok) throw new Error(`${path} answers ${response.status}`)
  await cache.put(path, path === '/' ? await withoutPreloads(response) : response)
}

/** Removes the preload links. They speed up a first visit, but would delay the home screen later. */
async function withoutPreloads(response) {
  const page = (await response.text()).replace(/<link rel="modulepreload"[^>]*>\s*/g, '')
  const headers = new Headers(response.headers)
  for (const name of ['content-encoding', 'content-length']) headers.delete(name)
  return new Response(page, { headers })
}

async function dropOldVersions() {
  const versions = (await caches.keys()).filter(name => name.startsWith('app-'))
  const old = versions.filter(name => name !== cacheName).slice(0, -1)
  await Promise.all(old.map(name => caches.delete(name)))
  await clients.claim()
}

async function answer(request, path) {
  const cache = await caches.open(cacheName)
  const kept = (await cache.match(path)) ?? (await caches.match(path))
  if (kept) return kept
  const response = await fetch(request)
  if (response.ok && all.has(path)) cache.put(path, response.clone()).catch(console.warn)
  return response
}
