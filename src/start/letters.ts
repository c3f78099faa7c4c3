import { on } from '../core/events'
import { isLoggedIn, onSession } from '../core/session'
import { sendLetters } from '../data/people/talk'

/** What was written and didn't get through goes out as soon as it can. */
export function followLetters(signal: AbortSignal) {
  const send = () => {
    if (isLoggedIn()) sendLetters().catch(console.warn)
  }
  on('OnlineAgainEvent', send, signal)
  onSession(() => setTimeout(send), signal)
  send()
}
