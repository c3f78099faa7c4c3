import { EditionConfig, storePageUrl } from '../model/edition'
import { text } from '../texts'
import { isPhoneApp, platform } from './platform'
import { preferences } from './preferences'
import { sharing } from './share'

const { androidPackage, appName, iosStoreId } = EditionConfig

/** The app's page in the store of this device; empty where there is none. */
export function storeUrl() {
  if (platform() === 'android') return `market://details?id=${androidPackage}`
  return platform() === 'ios' && iosStoreId ? storePageUrl(iosStoreId, 0) : ''
}

/** Gets the newest version: a phone has it from its store, a browser from the service. */
export async function updateApp() {
  if (isPhoneApp()) {
    if (storeUrl()) open(storeUrl(), '_blank')
    return
  }
  await keepNewest().catch(console.warn)
  location.reload()
}

/** Waits until the files of a newer version are here, if there is one. */
async function keepNewest() {
  const registration = await navigator.serviceWorker?.getRegistration()
  await registration?.update()
  const next = registration?.installing
  if (!next) return
  await new Promise<void>(resolve => {
    next.addEventListener('statechange', () => {
      if (/^(activated|redundant)$/.test(next.state)) resolve()
    })
  })
}

/** Leads to the store, and remembers that the learner was asked. */
export async function rateApp() {
  open(storeUrl(), '_blank')
  await preferences.set('rateApp', 'true')
}

/** Friends get a page that opens anywhere: this one, or that of the store for the phone app. */
export function publicUrl() {
  if (!isPhoneApp()) return location.origin
  const isIos = platform() === 'ios' && iosStoreId !== ''
  return isIos ? storePageUrl(iosStoreId, 0) : storePageUrl(androidPackage, 1)
}

export async function shareApp() {
  const message = text('shareAppMessage', appName)
  await sharing.share({ title: appName, text: message, url: publicUrl() })
  await preferences.set('inviteFacebook', 'true')
}
