import { download } from '../core/download'
import { isPhoneApp } from './platform'

/** Learners wait for the parts that a tap opens. */
const timeoutMs = 6000

/** Thrown by the `import()` of a part of the app that doesn't arrive, or that a newer version no longer has. */
export class MissingPart extends Error {
  override readonly name = 'MissingPart'

  constructor(reason: unknown) {
    super(String(reason))
  }
}

/** Whether the app's files are on the device. The service worker stores them on the first visit. */
export const areFilesHere = () => isPhoneApp() || Boolean(navigator.serviceWorker?.controller)

const arriving = new Map<string, Promise<unknown>>()
const lost = new Set<string>()

/**
 * Resolves when the files of a part of the app have arrived. The build calls this before each `import()`, since
 * browsers never give up a connection that hangs, and older versions of Chromium remember a failed `import()` until
 * the page is reloaded.
 */
export async function filesArrive(paths: readonly string[] = []) {
  if (areFilesHere()) return
  const links = document.querySelectorAll<HTMLLinkElement>('link[rel=modulepreload]')
  const begun = new Set(Array.from(links, ({ href }) => href))
  const addresses = paths.map(path => new URL(path, location.origin).href)
  await Promise.all(addresses.filter(address => !begun.has(address)).map(arrive))
}

/** The browser's cache then has the file. */
function arrive(address: string) {
  const known = arriving.get(address)
  if (known) return known
  // Otherwise the browser would first wait for the end of the request that brought nothing.
  const cache = lost.has(address) ? 'reload' : 'default'
  const coming = download(address, { timeoutMs, cache }).catch(error => {
    arriving.delete(address)
    lost.add(address)
    throw error
  })
  arriving.set(address, coming)
  return coming
}
