import { isWayBack } from './elsewhere'
import { isPhoneApp, platform } from './platform'

/** Returns the module. A promise of the plug-in itself never settles: it takes `then` for a method of the phone. */
const load = () => import('@capacitor/app')

/** The app as the device sees it. In a browser the page's history stands in for the back button. */
export const app = {
  async onBackButton(listener: () => void) {
    if (isPhoneApp()) await (await load()).App.addListener('backButton', listener)
    else listenToHistory(listener)
  },

  /** Hands over each link that opens the app, the one that started it too. */
  async onLink(listener: (link: string) => void) {
    if (!isPhoneApp()) return
    const { App: shell } = await load()
    const hear = ({ url }: { url: string }) => {
      if (!isWayBack(url)) listener(url)
    }
    await shell.addListener('appUrlOpen', hear)
    const start = await shell.getLaunchUrl()
    if (start?.url) hear(start)
  },

  /** Leaves the app, where the device lets it. */
  async exit() {
    if (platform() === 'android' && isPhoneApp()) await (await load()).App.exitApp()
    else if (!isPhoneApp()) history.go(-2)
  },
}

/**
 * The page stands on the second of two entries of the history. The browser's back button leads to
 * the first; the page steps forward again and lets the app decide what back means.
 */
function listenToHistory(listener: () => void) {
  if (history.state !== 'inside') {
    history.replaceState('edge', '')
    history.pushState('inside', '')
  }
  addEventListener('popstate', ({ state }) => {
    if (state === 'edge') history.forward()
    else listener()
  })
}
