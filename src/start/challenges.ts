import { on } from '../core/events'
import { currentPlace } from '../core/places'
import { onSession } from '../core/session'
import { sendPlayed } from '../data/challenges'
import { findRunning, play } from '../screens/challenge/begin'

/** Goes on with the challenge in which the app was closed, and sends what was played without a network. */
export async function followChallenges(signal: AbortSignal) {
  on('NetworkStatusEvent', () => void sendPlayed(), signal)
  onSession(() => setTimeout(sendPlayed), signal)
  void sendPlayed()
  const running = await findRunning()
  if (running && currentPlace()?.name === 'home') play(running)
}
