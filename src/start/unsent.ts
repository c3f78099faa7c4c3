import { on } from '../core/events'
import { isLoggedIn, onSession } from '../core/session'
import { sendUnsent } from '../data/people/talk'

/** Sends messages and comments that couldn't be sent earlier, as soon as the service can be reached. */
export function sendUnsentWhenOnline(signal: AbortSignal) {
  const send = () => {
    if (isLoggedIn()) sendUnsent().catch(console.warn)
  }
  on('OnlineAgainEvent', send, signal)
  onSession(() => setTimeout(send), signal)
  send()
}
