import { on } from '../core/events'
import { currentPlace } from '../core/places'
import { onOtherPerson, onSession } from '../core/session'
import { renewReminder, sendPlayed } from '../data/challenges/challenges'
import { forgetReminders } from '../data/challenges/reminders'
import { findRunning, play } from '../screens/challenge/begin'

/**
 * Continues a challenge that was interrupted when the app was closed, and sends results that were
 * played offline.
 */
export async function followChallenges(signal: AbortSignal) {
  on('OnlineAgainEvent', () => void sendPlayed(), signal)
  const sendAndRenew = () => {
    void sendPlayed()
    renewReminder().catch(console.warn)
  }
  onSession(() => setTimeout(sendAndRenew), signal)
  onOtherPerson(() => forgetReminders().catch(console.warn), signal)
  sendAndRenew()
  const running = await findRunning()
  if (running && currentPlace()?.name === 'home') play(running)
}
