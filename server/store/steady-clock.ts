import type { Store } from './store'

const hourMs = 3_600_000
const dayMs = 24 * hourMs
/** Nobody may use the service during long holidays. After a longer rest, the clock has to prove itself. */
const longestRestMs = 30 * dayMs
const proofMs = 7 * dayMs

/** When the clock was seen last, and from when on it is trusted. */
interface ClockCheck {
  readonly seenAt: number
  readonly trustedFrom: number
}

/**
 * Whether the machine's clock can be trusted to say how old something is. If it is a year ahead, if only for an
 * hour, everything else seems old enough to be deleted.
 */
export async function isClockSteady(store: Store): Promise<boolean> {
  const stored = await store.first<ClockCheck>('SELECT seenAt, trustedFrom FROM ClockCheck')
  const { seenAt, trustedFrom } = stored ?? { seenAt: await newestChange(store), trustedFrom: 0 }
  const now = Date.now()
  const restMs = now - seenAt
  const hasJumped = restMs > longestRestMs || restMs < -dayMs
  const next = hasJumped ? now + proofMs : trustedFrom
  if (!stored || hasJumped || restMs > hourMs) {
    await store.put('ClockCheck', { id: 1, seenAt: now, trustedFrom: next }, 'id')
  }
  return now >= next
}

/** The marks of changes are times as well. */
async function newestChange(store: Store) {
  const sql = 'SELECT max(mark) AS time FROM OwnerClock'
  return (await store.first<{ time: number | null }>(sql))!.time ?? Date.now()
}
