import { EditionConfig, storePageUrl } from '../model/edition'
import { text } from '../texts'
import { platform } from './platform'
import { preferences } from './preferences'
import { sharing } from './share'

const { androidPackage, appName, iosStoreId } = EditionConfig

/** The app's page in the store of this device; empty where there is none. */
export function storeUrl() {
  if (platform() === 'android') return `market://details?id=${androidPackage}`
  return platform() === 'ios' && iosStoreId ? storePageUrl(iosStoreId, 0) : ''
}

/** Leads to the store, and remembers that the learner was asked. */
export async function rateApp() {
  open(storeUrl(), '_blank')
  await preferences.set('rateApp', 'true')
}

export async function shareApp() {
  const isIos = platform() === 'ios' && iosStoreId !== ''
  const url = isIos ? storePageUrl(iosStoreId, 0) : storePageUrl(androidPackage, 1)
  await sharing.share({ title: appName, text: text('shareAppMessage', appName), url })
  await preferences.set('inviteFacebook', 'true')
}
