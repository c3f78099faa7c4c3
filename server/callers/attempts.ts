import { createHash } from 'node:crypto'
import { Refused, Unavailable } from '../basics/refused'
import type { Store } from '../store/store'

const quarterMs = 15 * 60_000
/** For about so long, the app repeats calls that the service was too busy for. */
const shortWaitMs = 9000

/** So many attempts may come at once, and as many again in each period, evenly spread. */
export interface Limit {
  readonly name: string
  readonly most: number
  /** A quarter of an hour unless given. */
  readonly periodMs?: number
}

/**
 * Limits how often something is done, such as trying passwords. Whoever uses up what others need too only keeps
 * them waiting for the next place, not for the end of a period. All processes count together.
 */
export class Attempts {
  constructor(private readonly store: Store) {}

  /** Counts one attempt, or refuses it. */
  count(name: string, most: number) {
    return this.countAll([{ name, most }])
  }

  /** Counts an attempt towards all of these limits, or towards none if one of them refuses it. */
  countAll(limits: readonly Limit[]) {
    return this.store.write(async () => {
      for (const limit of limits) {
        const waitMs = await this.add(limit, 1)
        if (waitMs > 0) throw tooMany(waitMs)
      }
    })
  }

  /**
   * Counts attempts whether there was room for them or not, and returns for how long there was none. Each is
   * forgotten some time after the one before, so one time tells how many still count.
   */
  async add({ name, most, periodMs = quarterMs }: Limit, times: number) {
    const eachMs = Math.floor(periodMs / most)
    // Also locks the row.
    const sql = `INSERT INTO RecentAttempt(name, forgottenAt) VALUES(?, 0)
      ON CONFLICT(name) DO UPDATE SET name = excluded.name RETURNING forgottenAt`
    return this.store.write(async () => {
      const { forgottenAt } = (await this.store.first<{ forgottenAt: number }>(sql, name))!
      const now = Date.now()
      // A time far ahead was written while the clock was ahead.
      const isRunning = forgottenAt > now && forgottenAt < now + 2 * periodMs
      const start = isRunning ? forgottenAt : now
      const change = 'UPDATE RecentAttempt SET forgottenAt = ? WHERE name = ?'
      await this.store.run(change, start + times * eachMs, name)
      return start + eachMs - now - periodMs
    })
  }

  async deleteOld(pause: () => Promise<unknown>) {
    const old = 'SELECT name FROM RecentAttempt WHERE forgottenAt < ? LIMIT 200'
    const sql = `DELETE FROM RecentAttempt WHERE name IN (${old})`
    while (await this.store.run(sql, Date.now())) await pause()
  }

  /** Takes back one that was no failure. */
  async forgive({ name, most, periodMs = quarterMs }: Limit) {
    const sql = 'UPDATE RecentAttempt SET forgottenAt = forgottenAt - ? WHERE name = ?'
    await this.store.run(sql, Math.floor(periodMs / most), name)
  }

  async forget({ name }: Limit) {
    await this.store.run('DELETE FROM RecentAttempt WHERE name = ?', name)
  }
}

/** Refuses for some time. If that is short, the app tries again, and the learner doesn't notice. */
export function tooMany(waitMs: number) {
  if (waitMs <= shortWaitMs) return new Unavailable('Too many attempts at once')
  const minutes = Math.ceil(waitMs / 60_000)
  return new Refused('tooManyAttempts', `Too many attempts. Please try again in ${minutes} min`)
}

/**
 * A short hash of a network, for tables that are kept for long: thousands of networks share each value, so
 * it doesn't reveal the address.
 */
export const placeOf = (address: string) =>
  createHash('sha256').update(networkOf(address)).digest('hex').slice(0, 5)

/** The network of an address. With IPv6 that is its first half, since each house has endlessly many addresses. */
export function networkOf(address: string) {
  if (address.includes('.')) return address
  const [start = ''] = address.split('::')
  return [...start.split(':'), '0', '0', '0', '0'].slice(0, 4).join(':')
}
