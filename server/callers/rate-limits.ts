import { createHash } from 'node:crypto'
import { Refused, Unavailable } from '../basics/refused'
import { among } from '../store/sql'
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
 * Limits how often something is done, such as trying passwords, for all processes together. As in a leaky bucket, room
 * for one more comes back steadily, not at the end of a period as with rate-limiter-flexible. So whoever uses up what
 * others need too doesn't keep them out for long.
 */
export class RateLimits {
  constructor(private readonly store: Store) {}

  /** Counts one attempt, or refuses it. */
  count(name: string, most: number, periodMs = quarterMs) {
    return this.store.write(async () => {
      const waitMs = await this.add({ name, most, periodMs })
      if (waitMs > 0) throw tooMany(waitMs)
    })
  }

  /** Refuses, without counting it, what one of these limits has no room for. */
  async check(limits: readonly Limit[]) {
    for (const limit of limits) {
      const waitMs = waitOf(await this.recentMs(limit), limit)
      if (waitMs > 0) throw tooMany(waitMs)
    }
  }

  /** Counts attempts whether there is room for them or not, and returns for how long there was none. */
  async add(limit: Limit, times = 1) {
    const { name } = limit
    // Also locks the row.
    const sql = `INSERT INTO Attempt(name, forgottenAt) VALUES(?, 0)
      ON CONFLICT(name) DO UPDATE SET name = excluded.name`
    return this.store.write(async () => {
      await this.store.run(sql, name)
      const recentMs = await this.recentMs(limit)
      const forgottenAt = Date.now() + recentMs + times * eachMs(limit)
      await this.store.run('UPDATE Attempt SET forgottenAt = ? WHERE name = ?', forgottenAt, name)
      return waitOf(recentMs, limit)
    })
  }

  /**
   * Counts attempts of many names, as far as there is room, and returns how many these are. Call it where nobody
   * else counts for the same names.
   */
  async take(
    wanted: ReadonlyMap<string, number>,
    { most, periodMs = quarterMs }: Omit<Limit, 'name'>,
  ) {
    const [isOne, names] = among('name', [...wanted.keys()])
    const sql = `SELECT name, forgottenAt FROM Attempt WHERE ${isOne}`
    const found = await this.store.all<{ name: string; forgottenAt: number }>(sql, names)
    const known = new Map(found.map(({ name, forgottenAt }) => [name, forgottenAt]))
    const now = Date.now()
    const each = Math.floor(periodMs / most)
    const taken = new Map<string, number>()
    const rows: [string, number][] = []
    for (const [name, count] of wanted) {
      const recentMs = Math.min(leftMs(known.get(name), periodMs), periodMs)
      const times = Math.min(count, Math.floor((periodMs - recentMs) / each))
      taken.set(name, times)
      if (times) rows.push([name, now + recentMs + times * each])
    }
    await this.store.runAll(
      `INSERT INTO Attempt(name, forgottenAt) VALUES(?, ?)
        ON CONFLICT(name) DO UPDATE SET forgottenAt = excluded.forgottenAt`,
      rows,
    )
    return taken
  }

  /** How many still count. */
  async recent(limit: Limit) {
    return Math.ceil((await this.recentMs(limit)) / eachMs(limit))
  }

  /** Each attempt is forgotten some time after the one before, so the time of the last one tells how many still count. */
  private async recentMs({ name, periodMs = quarterMs }: Limit) {
    const sql = 'SELECT forgottenAt FROM Attempt WHERE name = ?'
    const found = await this.store.first<{ forgottenAt: number }>(sql, name)
    return leftMs(found?.forgottenAt, periodMs)
  }

  async deleteOld(pause: () => Promise<unknown>) {
    const old = 'SELECT name FROM Attempt WHERE forgottenAt < ? LIMIT 200'
    const sql = `DELETE FROM Attempt WHERE name IN (${old})`
    while (await this.store.run(sql, Date.now())) await pause()
  }

  async forget({ name }: Limit) {
    await this.store.run('DELETE FROM Attempt WHERE name = ?', name)
  }
}

function leftMs(forgottenAt = 0, periodMs: number) {
  const ms = forgottenAt - Date.now()
  // A time far ahead was written while the clock was ahead.
  return ms > 0 && ms < 2 * periodMs ? ms : 0
}

const eachMs = ({ most, periodMs = quarterMs }: Limit) => Math.floor(periodMs / most)

/** How long it takes until there is room for one more. */
const waitOf = (recentMs: number, limit: Limit) =>
  recentMs + eachMs(limit) - (limit.periodMs ?? quarterMs)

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
export const networkHashOf = (address: string) =>
  createHash('sha256').update(networkOf(address)).digest('hex').slice(0, 5)

/** The network of an address. With IPv6 that is its first half, since each house has endlessly many addresses. */
export function networkOf(address: string) {
  if (address.includes('.')) return address
  const [start = ''] = address.split('::')
  return [...start.split(':'), '0', '0', '0', '0'].slice(0, 4).join(':')
}
