import { on } from '../core/events'
import { isLoggedIn, onSession } from '../core/session'
import { sendLetters } from '../data/people/talk'

/** Sends messages and comments that couldn't be sent earlier, as soon as the service can be reached. */
export function followLetters(signal: AbortSignal) {
  const send = () => {
    if (isLoggedIn()) sendLetters().catch(console.warn)
  }
  on('OnlineAgainEvent', send, signal)
  onSession(() => setTimeout(send), signal)
  send()
}
