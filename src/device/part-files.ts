import { isPhoneApp } from './platform'

/**
 * Resolves when the files of a part of the app have arrived. The build calls this before each `import()`, since
 * older versions of Chromium remember a failed one, and repeat it only after the page was reloaded. This isn't
 * needed once the service worker has stored all files.
 */
export async function filesArrive(paths: readonly string[] = []) {
  if (isPhoneApp() || navigator.serviceWorker?.controller) return
  const begun = new Set(Array.from(document.querySelectorAll('link'), ({ href }) => href))
  const addresses = paths.map(path => new URL(path, location.origin).href)
  await Promise.all(addresses.filter(address => !begun.has(address)).map(arrive))
}

/** The browser's cache then has the file. */
async function arrive(address: string) {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`${address} answers ${response.status}`)
  await response.arrayBuffer()
}
