import { within } from '../../shared/basics/within'
import { EditionConfig } from '../../shared/editions/config'
import { text } from '../../shared/texts'
import { isPhoneApp, platform } from './platform'
import { preferences } from './preferences'
import { sharing } from './share'

/** How long a connection that hangs may delay a fresh start. */
const timeoutMs = 5000

const Store = { ios: 0, android: 1 }

/** The app's page in the device's store; empty if there is none. */
export function storeUrl() {
  if (platform() === 'android') return `market://details?id=${EditionConfig.androidPackage}`
  return platform() === 'ios' && EditionConfig.iosStoreId
    ? storePageUrl(EditionConfig.iosStoreId, Store.ios)
    : ''
}

/** Updates the app: phones open the store, browsers load the new version. */
export async function updateApp() {
  if (isPhoneApp()) {
    if (storeUrl()) open(storeUrl(), '_blank')
    return
  }
  await keepNewest().catch(console.warn)
  location.reload()
}

/** Waits until the new version was downloaded, if there is one. */
async function keepNewest() {
  const registration = await navigator.serviceWorker?.getRegistration()
  await within(timeoutMs, Promise.resolve(registration?.update()), undefined)
  const next = registration?.installing
  if (next) await endOfInstallation(next)
}

/** Resolves when a version of the app is on the device and in use, or couldn't be stored. */
export const endOfInstallation = (version: ServiceWorker) =>
  new Promise<void>(resolve => {
    version.addEventListener('statechange', () => {
      if (/^(activated|redundant)$/.test(version.state)) resolve()
    })
  })

/** Opens the store, and remembers this so that the learner isn't asked again. */
export async function rateApp() {
  open(storeUrl(), '_blank')
  await preferences.set('rateApp', 'true')
}

/** The address to share with friends: the web app, or the phone app's page in the store. */
export function publicUrl() {
  if (!isPhoneApp()) return location.origin
  const isIos = platform() === 'ios' && EditionConfig.iosStoreId !== ''
  return isIos
    ? storePageUrl(EditionConfig.iosStoreId, Store.ios)
    : storePageUrl(EditionConfig.androidPackage, Store.android)
}

export async function shareApp() {
  const message = text('shareAppMessage', EditionConfig.appName)
  await sharing.share({ title: EditionConfig.appName, text: message, url: publicUrl() })
  await preferences.set('inviteFacebook', 'true')
}

/** The address of an app in the store. */
function storePageUrl(appRef: string, platform: number) {
  if (platform === Store.ios) return `https://apps.apple.com/app/id${appRef}`
  if (platform === Store.android) return `https://play.google.com/store/apps/details?id=${appRef}`
  return 'https://play.google.com/store'
}
