import type { Presence as PresenceNow } from '../../shared/wire/live'
import { among } from '../store/sql'
import type { Store } from '../store/store'

/** How long a stream counts as open without a heartbeat. */
const leaseMs = 60_000

/**
 * Who is online: everybody with an open stream at any process. Each stream's row is a lease, which runs out when its
 * process is killed; a learner's last row tells when they left.
 */
export class Presence {
  private checkedAt = Date.now()

  constructor(private readonly store: Store) {}

  async of(userId: string): Promise<PresenceNow> {
    const now = Date.now()
    // A time far ahead was written while the clock was ahead.
    const sql = 'SELECT max(until) AS until FROM Presence WHERE userId = ? AND until < ?'
    const found = await this.store.first<{ until: number | null }>(sql, userId, now + 2 * leaseMs)
    const { until } = found!
    if (until && until > now) return { isOnline: true }
    return { isOnline: false, lastActive: until ?? undefined }
  }

  async add(stream: string, userId: string) {
    const { store } = this
    const now = Date.now()
    const { isOnline } = await this.of(userId)
    await store.put('Presence', { stream, userId, until: now + leaseMs })
    await store.run('DELETE FROM Presence WHERE userId = ? AND until < ?', userId, now)
    if (!isOnline) await this.tell(userId)
  }

  async remove(stream: string, userId: string) {
    await this.store.run('UPDATE Presence SET until = ? WHERE stream = ?', Date.now(), stream)
    const { isOnline } = await this.of(userId)
    if (!isOnline) await this.tell(userId)
  }

  /** Renews the leases of open streams, and tells of learners whose leases have run out. */
  async heartbeat(streams: readonly string[]) {
    const { store, checkedAt } = this
    const now = Date.now()
    if (streams.length) {
      const [isOne, ids] = among('stream', streams)
      await store.run(`UPDATE Presence SET until = ? WHERE ${isOne}`, now + leaseMs, ids)
    }
    const sql = 'SELECT DISTINCT userId FROM Presence WHERE until > ? AND until <= ?'
    const left = await store.all<{ userId: string }>(sql, checkedAt, now)
    this.checkedAt = now
    for (const { userId } of left) await this.tell(userId)
  }

  private async tell(userId: string) {
    this.store.publish(`presence/${userId}`, JSON.stringify(await this.of(userId)))
  }
}
