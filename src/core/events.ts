import type { Topic } from '../model/records'
import type { Id } from '../model/records/fields'

/**
 * What one part of the app tells all others. What a view tells its own activity is a DOM event instead.
 * An event says that something happened; what it announces is stored before it is fired.
 */
export interface AppEvents {
  /** The network came back. */
  OnlineAgainEvent: undefined
  /** The learner has other data than before: another device had news, or a guest's became an account's. */
  LearnerDataChangedEvent: undefined
  OnLoginEvent: undefined
  /** There are more or fewer comments on a card, or on another item. */
  UpdateDiscussionNumberEvent: Id
  OnUpdateTopicsEvent: { parentId: Id; topics: Topic[] }
  /** The device has a push token, in `parked.pushToken`. */
  PushTokenEvent: undefined
}

type Handler<K extends keyof AppEvents> = (payload: AppEvents[K]) => void
type Payload<K extends keyof AppEvents> = AppEvents[K] extends undefined ? [] : [AppEvents[K]]

const handlers = new Map<keyof AppEvents, Set<Handler<never>>>()
const changes: (() => void)[] = []
let deliveries = 0

/** Calls the handler at each such event until the signal ends. */
export function on<K extends keyof AppEvents>(name: K, handler: Handler<K>, signal: AbortSignal) {
  if (signal.aborted) return
  // A wrapper of its own for each call, so that two owners may share one function.
  const own: Handler<K> = payload => handler(payload)
  change(() => {
    const known = handlers.get(name) ?? new Set()
    handlers.set(name, known.add(own))
  })
  signal.addEventListener('abort', () => change(() => handlers.get(name)?.delete(own)), {
    once: true,
  })
}

/** Calls every handler before it returns, in the order in which they were added. */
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

/** Waits for the outermost delivery: a screen that a handler opens doesn't get the event that opened it. */
function change(apply: () => void) {
  if (deliveries > 0) changes.push(apply)
  else apply()
}
