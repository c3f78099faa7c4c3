interface Shell {
  isNativePlatform(): boolean
  getPlatform(): 'android' | 'ios' | 'web'
  isPluginAvailable(name: string): boolean
}

/** The phone app puts this on the page before any script runs; in a browser it is missing. */
const shell = () => (globalThis as { Capacitor?: Shell }).Capacitor

/** Whether the page runs inside the phone app, where the plug-ins are. */
export const isPhoneApp = () => shell()?.isNativePlatform() ?? false

/** Whether the phone's project was made with this plug-in. */
export const hasPlugin = (name: string) =>
  isPhoneApp() && (shell()?.isPluginAvailable(name) ?? false)

/** The kind of device, in the browser too. */
export function platform(): 'android' | 'ios' | 'web' {
  const known = shell()?.getPlatform()
  if (known && known !== 'web') return known
  const agent = globalThis.navigator?.userAgent.toLowerCase() ?? ''
  return agent.includes('android') ? 'android' : /ipad|iphone/.test(agent) ? 'ios' : 'web'
}

/** A language tag such as en-US. */
export const preferredLanguage = () => globalThis.navigator?.language ?? 'en-US'

/** What the maker of the app wants to know when something went wrong on it. */
export const describeDevice = async () => (await import('@capacitor/device')).Device.getInfo()
