import { on } from '../core/events'
import { currentPlace } from '../core/places'
import { isLoggedIn, onSession } from '../core/session'
import { challenges, sendPlayed } from '../data/challenges/challenges'
import { remindOfChallenge } from '../data/challenges/reminders'
import { notices } from '../data/people/notices'
import { notifications } from '../device/notifications'
import { findRunning, play } from '../screens/challenge/begin'

/**
 * Continues a challenge that was interrupted when the app was closed, and sends results that were
 * played offline.
 */
export async function followChallenges(signal: AbortSignal) {
  on('OnlineAgainEvent', () => void sendPlayed(), signal)
  const begin = () => {
    void sendPlayed()
    remind().catch(console.warn)
  }
  onSession(() => setTimeout(begin), signal)
  begin()
  const running = await findRunning()
  if (running && currentPlace()?.name === 'home') play(running)
}

async function remind() {
  if (!notifications.areHere || !isLoggedIn()) return
  const [received] = challenges()
  const told = notices()
  await Promise.all([received!.reload(), told.reload()])
  if (!received!.failed && !told.failed) await remindOfChallenge(told.items, received!.items)
}
