import { justAfter, laterThan } from '../../../shared/basics/merge'
import { keyColumn } from '../../../shared/records/row'
import { displayName } from '../../core/session'
import type { Change } from '../../storage/connection'
import { type Argument, among } from '../../storage/store'
import { Exchange, type SyncedTableOptions } from './exchange'
import { LocalTable, type Owned } from './local-table'
import type { Owner } from './owner'
import type { MissingRequests } from './recovery'

/**
 * One table of a learner's records. Loading and saving never wait for the service: each change is
 * added to the table `Waiting` in the same transaction, and removed there when it was sent. See
 * `docs/synchronisation.md` for the rules. Ready-made engines such as PouchDB synchronise in a way of
 * their own, which the service and installed apps don't know.
 */
export class SyncedTable<T extends Owned> {
  protected readonly here: LocalTable<T>
  protected readonly exchange: Exchange<T>

  constructor(
    protected readonly owner: Owner,
    private readonly options: SyncedTableOptions<T>,
  ) {
    this.here = new LocalTable(owner, options, options.merging.waits)
    this.exchange = new Exchange(this.here, options)
  }

  /** The learner's records that match the condition. */
  load(where?: string, args?: readonly Argument[]): Promise<T[]> {
    return this.here.load(where, args)
  }

  /** Each saved record gets a later `lastUpdate` than before, even when the device's clock is slow. */
  save(...records: T[]): Promise<void> {
    return this.update(async () => records)
  }

  /** Saves what is made of the stored records. Nothing arrives from other devices in between. */
  async update(change: () => Promise<readonly T[]>): Promise<void> {
    const { here, options, owner } = this
    await owner.mutex.runExclusive(async () => {
      const records = await change()
      const known = await here.known(records)
      const later = records.map(record => {
        const before = known.get(here.keyOf(record))?.lastUpdate ?? -1
        if ((record.lastUpdate ?? -1) > before) return record
        return options.type.copy(record, { lastUpdate: laterThan(before) } as Partial<T>)
      })
      await here.database.write(here.saving(later))
    })
    this.send()
    await options.apply?.()
  }

  /**
   * Changes some fields of records, which follow from another change by the learner. What another device has
   * changed in these records stays.
   */
  async adjust(
    where: string,
    args: readonly Argument[],
    changesOf: (record: T) => Partial<T>,
  ): Promise<void> {
    const { here, options, owner } = this
    const adjusted = await owner.mutex.runExclusive(async () => {
      const records = (await this.load(where, args)).map(record => {
        const lastUpdate = justAfter(record.lastUpdate)
        return options.type.copy(record, { ...changesOf(record), lastUpdate })
      })
      owner.signal.throwIfAborted()
      await here.database.write(here.saving(records))
      return records.length
    })
    if (adjusted) this.send()
  }

  /** The changes that save records, to be combined with others in one transaction. */
  saving(records: readonly T[]): Change[] {
    return this.here.saving(records)
  }

  /** The changes that add records to the learner's, such as those of a guest. Call while holding `owner.mutex`. */
  receiving(records: readonly T[]): Promise<Change[]> {
    return this.options.merging.receive(this.here, records)
  }

  /** The changes that move a guest's records to this learner. Call while holding `owner.mutex`. */
  async movingFrom(guestId: string): Promise<Change[]> {
    const { here, owner } = this
    const { keyOf, store, type } = here
    const all = await store.load('userId = ?', [guestId])
    const records = all.filter(({ appId = owner.appId }) => appId === owner.appId)
    const moved = records.map(record => this.rename(record, guestId))
    return [
      ...store.removing(among(keyColumn(type)), [records.map(keyOf)]),
      ...(await this.receiving(moved)),
    ]
  }

  /** Record ids are made of the user's id, so both are replaced. */
  private rename(record: T, guestId: string): T {
    const { newKey, type } = this.options
    const { userId } = this.owner
    const { id, userName } = record
    return type.copy(record, {
      userId,
      ...(id !== undefined && { id: newKey?.(record) ?? id.replaceAll(guestId, userId) }),
      ...(userName !== undefined && { userName: displayName() }),
    } as Partial<T>)
  }

  /** Sends the waiting changes in the background. What fails is sent with the next synchronisation. */
  send() {
    this.exchange.send()
  }

  /** Fetches changes of other devices, then sends the waiting ones. Returns whether anything was new. */
  async synchronise(): Promise<boolean> {
    return this.owner.hasAccount && this.exchange.runExclusive(() => this.exchange.synchronise())
  }

  /** Waits until nothing is being sent or fetched. */
  async rest(): Promise<void> {
    await this.exchange.runExclusive(async () => {})
  }

  /**
   * Whether everything was fetched from the service at least once; before that, a missing record may
   * still exist there. With a mark, whether that was since.
   */
  async isKnown(mark = -1): Promise<boolean> {
    return (await this.here.isKnown()) && (await this.here.knownMark()) >= mark
  }

  /**
   * Lets everything wait again that the service has lost. `missing` are the requests that it doesn't know.
   * Call while holding `owner.mutex`.
   */
  async sendAgain(missing: MissingRequests): Promise<void> {
    const { here, options } = this
    const { merging } = options
    const { kind, owner, sent } = here
    const told = await sent.load('userId = ? AND kind = ?', [owner.userId, kind])
    const lost = told.filter(({ request }) => missing.answered.has(request))
    const changes = lost.filter(({ content }) => content).map(row => here.again(row))
    const records = new Map((await here.stored(changes)).map(one => [here.keyOf(one), one]))
    const waiting = await here.loadWaiting()
    const later = new Set(waiting.map(({ id }) => id))
    const all = [
      ...(await merging.waitAgain(here, missing)),
      ...changes.map(row => {
        const record = records.get(row.recordId)
        const isCurrent = record && (record.lastUpdate ?? -1) >= row.time
        return isCurrent && merging.renew ? merging.renew(here, row, record) : row
      }),
    ]
    const again = all.filter(({ id }) => !later.has(id))
    await here.database.write(
      here.savingWaiting(again),
      sent.removing(among('id'), [lost.map(({ id }) => id!)]),
      (await merging.startAgain?.(here, [...waiting, ...again], missing)) ?? [],
    )
  }
}
