import type { Id } from '../records/fields'

/** The service gives out no ids in this range. Adding another id to one of these stays below 64 bits. */
const first = 1n << 61n
const bits = 62

/**
 * Creates the final id of a topic or card. The device that makes it needs no answer from the service, so the number
 * is random enough for all devices.
 */
export function newOwnId(): Id {
  const [high, low] = crypto.getRandomValues(new Uint32Array(2))
  return String(first + BigInt.asUintN(bits, (BigInt(high!) << 32n) | BigInt(low!)))
}

/** Whether a device may have given this id to a topic or card. */
export const isOwnId = (id: Id) =>
  /^\d{19}$/.test(id) && (BigInt(id) - first) >> BigInt(bits) === 0n
