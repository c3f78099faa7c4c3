/*
 * Shares one live subscription per person among the listeners of a session and keeps the last
 * status, so that whoever starts watching later learns it at once.
 */
import type { Presence } from '../../../shared/wire/live'
import { perSession, session } from '../../core/session'
import { listen } from '../../remote/live'

class Watched {
  /** Undefined while there is no connection. */
  presence?: Presence
  readonly changes = new EventTarget()

  constructor(userId: string, signal: AbortSignal) {
    const hear = (presence?: unknown) => {
      this.presence = presence as Presence | undefined
      this.changes.dispatchEvent(new Event('change'))
    }
    listen(`presence/${userId}`, hear, signal)
  }
}

const watched = perSession(() => new Map<string, Watched>())

/** Calls the listener with a person's online status, now and after each change. */
export function watchPresence(
  userId: string,
  listener: (presence?: Presence) => void,
  signal: AbortSignal,
) {
  const known = watched()
  // The connection ends with the session, not with the first listener's signal, since others may
  // still be watching then.
  const entry = known.get(userId) ?? new Watched(userId, session().signal)
  known.set(userId, entry)
  entry.changes.addEventListener('change', () => listener(entry.presence), { signal })
  listener(entry.presence)
}
