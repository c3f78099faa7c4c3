interface Shell {
  isNativePlatform(): boolean
  getPlatform(): 'android' | 'ios' | 'web'
  isPluginAvailable(name: string): boolean
}

/** The phone app defines this before any script runs; it is missing in browsers. */
const shell = () => (globalThis as { Capacitor?: Shell }).Capacitor

/** Whether the page runs in the phone app. */
export const isPhoneApp = () => shell()?.isNativePlatform() ?? false

/** Whether the phone app includes this plug-in. */
export const hasPlugin = (name: string) =>
  isPhoneApp() && (shell()?.isPluginAvailable(name) ?? false)

/** The operating system, also in browsers. */
export function platform(): 'android' | 'ios' | 'web' {
  const known = shell()?.getPlatform()
  if (known && known !== 'web') return known
  const agent = globalThis.navigator?.userAgent.toLowerCase() ?? ''
  return agent.includes('android') ? 'android' : /ipad|iphone/.test(agent) ? 'ios' : 'web'
}

/** A language tag such as en-US. */
export const preferredLanguage = () => globalThis.navigator?.language ?? 'en-US'

/** Information about the device for error reports. */
export const describeDevice = async () => (await import('@capacitor/device')).Device.getInfo()
