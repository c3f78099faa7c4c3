import { on } from '../core/events'
import { isLoggedIn, onSession, session, userId } from '../core/session'
import { sendLetters } from '../data/people/talk'
import { listen } from '../remote/live'

/** Sends messages and comments that couldn't be sent earlier, as soon as the service can be reached. */
export function followLetters(signal: AbortSignal) {
  const send = () => {
    if (isLoggedIn()) sendLetters().catch(console.warn)
  }
  const begin = () => {
    send()
    // Called without news after each reconnection: a device can be "online" without reaching the service.
    if (isLoggedIn()) listen(`user/${userId()}`, news => news || send(), session().signal)
  }
  on('OnlineAgainEvent', send, signal)
  onSession(() => setTimeout(begin), signal)
  begin()
}
