/*
 * Does the quick checks first, then reads the stored preferences, and only then interrupts the
 * learner.
 */
import { EditionConfig } from '../../../shared/editions/config'
import { text } from '../../../shared/texts'
import { ui } from '../../core/ui'
import { network } from '../../device/network'
import { preferences } from '../../device/preferences'
import { rateApp, storeUrl } from '../../device/store'

/** Occasionally asks learners who haven't rated the app to do so. Returns whether it asked. */
export async function askForRating(random = Math.random): Promise<boolean> {
  // Draws below 0.4 go on, so about four in ten pass. Callers can hand in their own `random` to
  // fix the outcome.
  if (!storeUrl() || !network.isOnline || random() >= 0.4) return false
  if ((await preferences.get('rateApp')) || (await preferences.get('feedbackApp'))) return false
  const answer = await ui.ask({
    title: text('rateAndReview'),
    text: text('rateAppPrompt', EditionConfig.appName.toUpperCase()),
    buttons: [text('ok').toUpperCase(), text('remindMeLater')],
  })
  // Only the first button leads to the rating.
  if (answer === 0) await rateApp()
  return true
}
