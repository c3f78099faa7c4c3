import { ui } from '../../core/ui'
import { network } from '../../device/network'
import { platform } from '../../device/platform'
import { preferences } from '../../device/preferences'
import { EditionConfig } from '../../model/edition'
import { text } from '../../texts'

/** The app's page in the store of this device; a browser has none. */
function storeAddress() {
  const { androidPackage, iosStoreId } = EditionConfig
  if (platform() === 'android') return `market://details?id=${androidPackage}`
  if (platform() === 'ios' && iosStoreId) return `https://apps.apple.com/app/id${iosStoreId}`
  return ''
}

/** Now and then asks a learner who has never rated the app to do so. */
export async function askForRating(random = Math.random) {
  const address = storeAddress()
  if (!address || !network.isOnline || random() >= 0.4) return
  if ((await preferences.get('rateApp')) || (await preferences.get('feedbackApp'))) return
  const answer = await ui.ask({
    title: text('rateAndReview'),
    text: text('rateAppPrompt', EditionConfig.appName.toUpperCase()),
    buttons: [text('ok').toUpperCase(), text('remindMeLater')],
  })
  if (answer !== 0) return
  await preferences.set('rateApp', 'true')
  window.open(address, '_system')
}
