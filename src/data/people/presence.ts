import { perSession, session } from '../../core/session'
import type { Presence } from '../../model/wire/live'
import { listen } from '../../remote/live'

class Watched {
  /** Unknown while nothing can be heard. */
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

/** Whether somebody is here, or when they were last; the listener hears each change until the signal ends. */
export function watchPresence(
  userId: string,
  listener: (presence?: Presence) => void,
  signal: AbortSignal,
) {
  const known = watched()
  const entry = known.get(userId) ?? new Watched(userId, session().signal)
  known.set(userId, entry)
  entry.changes.addEventListener('change', () => listener(entry.presence), { signal })
  listener(entry.presence)
}
