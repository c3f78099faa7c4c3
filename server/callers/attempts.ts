import { createHash } from 'node:crypto'
import { Refused } from '../basics/refused'
import type { Store } from '../store/store'

const quarterMs = 15 * 60_000
/** The clocks of several processes differ a little, and calls don't count in the order in which they came. */
const leewayMs = 60_000

/** Limits how often something is done, such as trying passwords, mostly in a quarter of an hour. All processes count together. */
export class Attempts {
  constructor(private readonly store: Store) {}

  /** Counts before the password is looked at, since tries may come at the same time. */
  async count(name: string, most: number, periodMs = quarterMs) {
    const now = Date.now()
    // One that ends long after a whole period was begun while the clock was ahead.
    const isRunning = `Attempt.endsAt > ? AND Attempt.endsAt <= excluded.endsAt + ${leewayMs}`
    const sql = `INSERT INTO Attempt VALUES(?, 1, ?) ON CONFLICT(name) DO UPDATE SET
      count = CASE WHEN ${isRunning} THEN Attempt.count + 1 ELSE 1 END,
      endsAt = CASE WHEN ${isRunning} THEN Attempt.endsAt ELSE excluded.endsAt END
      RETURNING count, endsAt`
    const { count, endsAt } = await this.store.write(async () => {
      const row = await this.store.first<{ count: number; endsAt: number }>(
        sql,
        name,
        now + periodMs,
        now,
        now,
      )
      return row!
    })
    if (count > most) throw tooMany(endsAt)
    return { count, endsAt }
  }

  async deleteOld() {
    await this.store.run('DELETE FROM Attempt WHERE endsAt < ?', Date.now())
  }

  /** Takes back one that was no failure. */
  async forgive(name: string) {
    await this.store.run('UPDATE Attempt SET count = count - 1 WHERE name = ? AND count > 0', name)
  }

  async forget(name: string) {
    await this.store.run('DELETE FROM Attempt WHERE name = ?', name)
  }
}

export function tooMany(endsAt: number) {
  const minutes = Math.ceil((endsAt - Date.now()) / 60_000)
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
