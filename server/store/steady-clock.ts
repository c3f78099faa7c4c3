import { dayMs } from '../../shared/basics/day'
import type { Store } from './store'

/** Nobody may use the service during long holidays. After a longer gap, the clock has to prove itself. */
const longestGapMs = 30 * dayMs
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
export const isClockSteady = async (store: Store) =>
  Date.now() >= (await checkClock(store)).trustedFrom

/** Notes what the clock says. Call this each hour, outside of transactions, since all processes write the same row. */
export const noteClock = async (store: Store) =>
  store.put('ClockCheck', { id: 1, ...(await checkClock(store)) }, 'id')

async function checkClock(store: Store): Promise<ClockCheck> {
  const stored = await store.first<ClockCheck>('SELECT seenAt, trustedFrom FROM ClockCheck')
  const { seenAt, trustedFrom } = stored ?? { seenAt: await newestChange(store), trustedFrom: 0 }
  const now = Date.now()
  const gapMs = now - seenAt
  const hasJumped = gapMs > longestGapMs || gapMs < -dayMs
  return { seenAt: now, trustedFrom: hasJumped ? now + proofMs : trustedFrom }
}

/** The marks of changes are times as well. */
async function newestChange(store: Store) {
  const sql = 'SELECT max(mark) AS time FROM OwnerClock'
  return (await store.first<{ time: number | null }>(sql))!.time ?? Date.now()
}
