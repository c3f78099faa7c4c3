import type { Id } from '../records/fields'

let last = 0

/**
 * Creates an id for a topic, card or note that is created on this device: the current time, but never
 * the same id twice.
 */
export function newLocalId(now = Date.now()): Id {
  last = Math.max(now, last + 1)
  return String(last)
}
