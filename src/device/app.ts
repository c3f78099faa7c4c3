import { isWayBack } from './elsewhere'
import { isPhoneApp, platform } from './platform'

/**
 * Returns the module, not the plug-in: a promise never resolves with a plug-in, since it treats `then`
 * as a native method.
 */
const load = () => import('@capacitor/app')

/** The app's life cycle. In a browser, the page's history replaces the back button. */
export const app = {
  async onBackButton(listener: () => void) {
    if (isPhoneApp()) await (await load()).App.addListener('backButton', listener)
    else listenToHistory(listener)
  },

  /** Calls the listener for each link that opens the app, including the one that started it. */
  async onLink(listener: (link: string) => void) {
    if (!isPhoneApp()) return
    const { App: shell } = await load()
    const hear = ({ url }: { url: string }) => {
      sessionStorage.setItem(url, 'opened')
      if (!isWayBack(url)) listener(url)
    }
    await shell.addListener('appUrlOpen', hear)
    const start = await shell.getLaunchUrl()
    // iPhones also report this link as an event, and all phones return it again after a reload.
    if (start?.url && !sessionStorage.getItem(start.url)) hear(start)
  },

  /** Closes the phone app, if the device allows it. */
  async exit() {
    if (platform() === 'android' && isPhoneApp()) await (await load()).App.exitApp()
  },

  /**
   * Lets the browser handle the next press of the back button, if it comes within this time and before anything else.
   * Only the browser can close a tab, or leave the app where there was nothing before it.
   */
  letBackExit(ms: number) {
    if (isPhoneApp()) return
    edgeMs = ms
    history.back()
  },
}

/** How long the page stays on its first entry in the history; usually not at all. */
let edgeMs = 0

/**
 * The browser's history gets two entries for the page, and the second one is active. The back button
 * goes to the first entry; the page then goes forward again and handles "back" itself.
 */
function listenToHistory(listener: () => void) {
  if (history.state !== 'inside') {
    history.replaceState('edge', '')
    history.pushState('inside', '')
  }
  addEventListener('popstate', ({ state }) => {
    if (state !== 'edge') {
      const wasAtEdge = edgeMs > 0
      // Before the listener, which may let the page go there again.
      edgeMs = 0
      if (!wasAtEdge) listener()
    } else if (edgeMs) stayAtEdge()
    else history.forward()
  })
}

function stayAtEdge() {
  const staying = new AbortController()
  const { signal } = staying
  const end = () => {
    if (!signal.aborted) history.forward()
    staying.abort()
  }
  addEventListener('click', end, { capture: true, signal })
  setTimeout(end, edgeMs)
}
