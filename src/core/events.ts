import type { ChallengeCoupleInfo, Topic } from '../../shared/records'
import type { Id } from '../../shared/records/fields'

/**
 * Events between different parts of the app. Data that an event announces is stored before the event
 * is fired. Between a view and its own activity, DOM events are used instead.
 */
export interface AppEvents {
  /** The device has a network again, or the service answers again. */
  OnlineAgainEvent: undefined
  /**
   * The learner's data is no longer what the screens show: another device changed it, a guest's data was
   * taken over, a game was saved late, or a new day has begun.
   */
  LearnerDataChangedEvent: undefined
  OnLoginEvent: undefined
  /** Somebody did something that concerns the learner, or may have while there was no connection. */
  NoticeEvent: undefined
  /** The number of comments on a card or another item changed. */
  UpdateDiscussionNumberEvent: Id
  OnUpdateTopicsEvent: { parentId: Id; topics: Topic[] }
  PushTokenEvent: undefined
  /**
   * The service has all results of challenges that were waiting here. New challenges come as it has stored them, by the
   * time at which the learner finished them.
   */
  ChallengesSentEvent: ReadonlyMap<number, readonly ChallengeCoupleInfo[]>
}

type Handler<K extends keyof AppEvents> = (payload: AppEvents[K]) => void
type Payload<K extends keyof AppEvents> = AppEvents[K] extends undefined ? [] : [AppEvents[K]]

const handlers = new Map<keyof AppEvents, Set<Handler<never>>>()
const changes: (() => void)[] = []
let deliveries = 0

/** Calls the handler for each event of this name until the signal is aborted. */
export function on<K extends keyof AppEvents>(name: K, handler: Handler<K>, signal: AbortSignal) {
  if (signal.aborted) return
  // A new function for each call, so that the same handler can be added twice.
  const own: Handler<K> = payload => handler(payload)
  change(() => {
    const known = handlers.get(name) ?? new Set()
    handlers.set(name, known.add(own))
  })
  signal.addEventListener('abort', () => change(() => handlers.get(name)?.delete(own)), {
    once: true,
  })
}

/** Calls all handlers synchronously, in the order in which they were added. */
export function fire<K extends keyof AppEvents>(name: K, ...[payload]: Payload<K>) {
  deliveries++
  for (const handler of handlers.get(name) ?? []) {
    try {
      ;(handler as (payload?: AppEvents[K]) => void)(payload)
    } catch (error) {
      reportError(error)
    }
  }
  deliveries--
  if (deliveries === 0) for (const apply of changes.splice(0)) apply()
}

/**
 * Delays changes to the handlers while events are being delivered, so that a screen opened by a
 * handler doesn't receive the same event.
 */
function change(apply: () => void) {
  if (deliveries > 0) changes.push(apply)
  else apply()
}
