import type { Id } from '../records/fields'

let last = 0

/** The id of a topic, card or note made on this device: the time, but never the same one twice. */
export function newLocalId(now = Date.now()): Id {
  last = Math.max(now, last + 1)
  return String(last)
}
