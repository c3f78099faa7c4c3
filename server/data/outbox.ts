import { Unavailable } from '../basics/refused'
import type { Store } from '../store/store'

/** How often each process looks for what another one has left, since it was ended or hangs. */
const pollMs = 10_000
/** After a failure of the service itself, such as a full disk. */
const retryMs = 3_600_000
/** Of them, the oldest first. */
const mostTaken = 1000

/**
 * Notices that have still to be delivered. They are stored in the transaction of the change that they are about, and
 * delivered in one of their own. So no change waits for their receivers, and no notice is lost if the process ends
 * between the two.
 */
export class Outbox {
  private readonly failed = new Set<string>()
  private readonly timers = [
    setInterval(() => this.failed.clear(), retryMs),
    setInterval(() => this.takeOver(), pollMs),
  ]
  private isClosing = false
  /** The deliveries. They run one after the other, so that they take no more than one connection. */
  private work: Promise<void>

  constructor(
    private readonly store: Store,
    /** Runs in the transaction that removes the notice from here. */
    private readonly deliver: (notice: string) => Promise<void>,
  ) {
    this.work = this.takeOver()
  }

  /** Call this in the transaction of the change. */
  async add(notice: string) {
    const id = await this.store.newId()
    await this.store.put('UntoldNotice', { id, notice })
    this.store.afterCommit(() => this.take(id))
  }

  private take(id: string) {
    this.work = this.work.then(() => this.deliverOne(id))
  }

  private async deliverOne(id: string) {
    if (this.isClosing || this.failed.has(id)) return
    const sql = 'DELETE FROM UntoldNotice WHERE id = ? RETURNING notice'
    try {
      await this.store.write(async () => {
        const found = await this.store.first<{ notice: string }>(sql, id)
        // Otherwise another process has delivered it.
        if (found) await this.deliver(found.notice)
      })
    } catch (error) {
      // It stays, and is tried again later.
      if (error instanceof Unavailable) return
      console.error(error)
      this.failed.add(id)
    }
  }

  private async takeOver() {
    const sql = `SELECT id FROM UntoldNotice ORDER BY id LIMIT ${mostTaken}`
    const found = await this.store.all<{ id: string }>(sql).catch(() => [])
    for (const { id } of found) this.take(id)
  }

  async close() {
    for (const timer of this.timers) clearInterval(timer)
    this.isClosing = true
    await this.work
  }
}
