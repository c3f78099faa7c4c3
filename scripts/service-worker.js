// Keeps the files of the app on the device, so that the page starts without a network.
// The build fills in these two.
const version = '__VERSION__'
const files = new Set(__FILES__)

const cacheName = `app-${version}`

addEventListener('install', event => event.waitUntil(keepFiles()))
addEventListener('activate', event => event.waitUntil(dropOldVersions()))
addEventListener('fetch', event => {
  const { method, url } = event.request
  const { origin, pathname } = new URL(url)
  const isOurs = files.has(pathname) || pathname.startsWith('/assets/')
  if (method === 'GET' && origin === location.origin && isOurs) {
    event.respondWith(answer(event.request, pathname))
  }
})

async function keepFiles() {
  const cache = await caches.open(cacheName)
  try {
    await Promise.all([...files].map(path => keep(cache, path)))
  } catch (error) {
    await caches.delete(cacheName)
    throw error
  }
  // Pages that are open go on with the files that they began with, which stay until the next version.
  await skipWaiting()
}

/** A file whose name carries its content is the same in every version. */
async function keep(cache, path) {
  const known = path.startsWith('/assets/') ? await caches.match(path) : undefined
  const response = known ?? (await fetch(path, { cache: 'no-cache' }))
  if (!response.ok) throw new Error(`${path} answers ${response.status}`)
  await cache.put(path, response)
}

async function dropOldVersions() {
  const versions = (await caches.keys()).filter(name => name.startsWith('app-'))
  const old = versions.filter(name => name !== cacheName).slice(0, -1)
  await Promise.all(old.map(name => caches.delete(name)))
  await clients.claim()
}

async function answer(request, path) {
  const cache = await caches.open(cacheName)
  return (await cache.match(path)) ?? (await caches.match(path)) ?? fetch(request)
}
