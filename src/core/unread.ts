import { perSession } from './session'

const changes = new EventTarget()
const held = perSession(() => ({ count: 0 }))

/** The number of notices that the learner hasn't seen. */
export const unreadCount = () => held().count

export function setUnreadCount(count: number) {
  held().count = count
  changes.dispatchEvent(new Event('change'))
}

export function onUnreadCount(listener: () => void, signal: AbortSignal) {
  changes.addEventListener('change', listener, { signal })
}
