import { justAfter, laterThan } from '../../../shared/basics/merge'
import { newUuid } from '../../../shared/basics/uuid'
import { KnownMark, Sent, Waiting } from '../../../shared/records'
import { Status } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { fromJson, type Json, toJson } from '../../../shared/records/json'
import { keyOf, type RecordType, simpleName } from '../../../shared/records/record'
import { withIds } from '../../../shared/records/replace-ids'
import { keyColumn, toRow } from '../../../shared/records/row'
import { refusals } from '../../../shared/wire/refusals'
import { partLength } from '../../../shared/wire/wire'
import { displayName } from '../../core/session'
import { network } from '../../device/network'
import { CallFailure, type Reply, type RequestOptions } from '../../remote'
import { type Change, isFull } from '../../storage/connection'
import { type Argument, among, type Database, type Store } from '../../storage/store'
import type { Owner } from './owner'
import { type MissingRequests, remembering, waitingAgain } from './recovery'
import { Turns } from './turns'

/** What differs between the tables of a learner's records. */
export interface SyncedTableOptions<T extends object> {
  readonly type: RecordType<T>
  readonly database?: 'learner' | 'account'
  /** Fetches the records that changed since a mark. Missing if records are only requested one by one. */
  fetch?(owner: Owner, since: number): Promise<Reply<readonly T[]>>
  /**
   * Sends records in one request with this id. Where several devices add to a record, it carries the
   * `mark` that the change is based on.
   */
  push(owner: Owner, records: T[], asking: RequestOptions): Promise<unknown>
  /** Whether the latest records must be fetched before a change is sent. */
  readonly addsUp?: boolean
}

/** Fields that all records of a learner have. */
export interface Owned {
  appId?: Id
  id?: Id
  userId?: string
  userName?: string
  lastUpdate?: number
  status?: number
}

/** What the service tells. If it has a mark, it has all changes `since` the one before. */
export interface News<T> extends Reply<readonly T[]> {
  readonly since?: number
  /** Whether later parts of the first synchronisation will follow. */
  readonly isPart?: boolean
}

/** The maximum number of records in one request. */
export const largestPush = 500

/**
 * One table of a learner's records. Loading and saving never wait for the service: each change is
 * added to the table `Waiting` in the same transaction, and removed there when it was sent. See
 * `docs/synchronisation.md` for the rules.
 */
export class SyncedTable<T extends Owned> {
  protected readonly database: Database
  protected readonly store: Store<T>
  protected readonly exchanges = new Turns()
  protected readonly waiting: Store<Waiting>
  protected readonly knownMarks: Store<KnownMark>
  protected readonly sent: Store<Sent>
  protected readonly kind: string
  private sending = false

  constructor(
    protected readonly owner: Owner,
    protected readonly options: SyncedTableOptions<T>,
  ) {
    const { type, database = 'learner' } = options
    this.database = owner.databases[database]
    this.store = this.database.store(type)
    this.waiting = this.database.store(Waiting)
    this.knownMarks = this.database.store(KnownMark)
    this.sent = this.database.store(Sent)
    this.kind = simpleName(type)
  }

  /** The learner's records that match the condition. */
  load(where = 'true', args: readonly Argument[] = []): Promise<T[]> {
    return this.store.load(`userId = ? AND (${where})`, [this.owner.userId, ...args])
  }

  /** Each saved record gets a later `lastUpdate` than before, even when the device's clock is slow. */
  async save(...records: T[]): Promise<void> {
    await this.owner.turns.take(async () => {
      const known = await this.known(records)
      const later = records.map(record => {
        const before = known.get(this.keyOf(record))?.lastUpdate ?? -1
        if ((record.lastUpdate ?? -1) > before) return record
        return this.options.type.copy(record, { lastUpdate: laterThan(before) } as Partial<T>)
      })
      await this.database.write(this.saving(later))
    })
    this.send()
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
    const { signal, turns } = this.owner
    const adjusted = await turns.take(async () => {
      const records = (await this.load(where, args)).map(record => {
        const lastUpdate = justAfter(record.lastUpdate)
        return this.options.type.copy(record, { ...changesOf(record), lastUpdate })
      })
      signal.throwIfAborted()
      await this.database.write(this.saving(records))
      return records.length
    })
    if (adjusted) this.send()
  }

  /** The changes that save records, to be combined with others in one transaction. */
  saving(records: readonly T[]): Change[] {
    return [
      ...this.store.saving(records),
      ...this.savingWaiting(records.map(record => this.toWaiting(record))),
    ]
  }

  /** The changes that move a guest's records to this learner. Call within a turn. */
  async movingFrom(guestId: string): Promise<Change[]> {
    const { type } = this.options
    const all = await this.store.load('userId = ?', [guestId])
    const records = all.filter(({ appId = this.owner.appId }) => appId === this.owner.appId)
    const keys = records.map(this.keyOf)
    return [
      ...this.store.removing(among(keyColumn(type)), [keys]),
      ...(await this.receiving(records.map(record => this.rename(record, guestId)))),
    ]
  }

  /** The changes that replace ids in a column. Call within a turn. */
  async following(column: string, newIds: ReadonlyMap<Id, Id>): Promise<Change[]> {
    const records = await this.load(among(column), [[...newIds.keys()]])
    return [
      ...this.store.removing(among(keyColumn(this.options.type)), [records.map(this.keyOf)]),
      ...(await this.copying(records, newIds)),
    ]
  }

  /**
   * The changes that store records once more, under other ids. Of several with the same new id, the latest stays.
   * Call within a turn.
   */
  copying(records: readonly T[], newIds: ReadonlyMap<Id, Id>): Promise<Change[]> {
    const { userId } = this.owner
    const copies = [...records]
      .sort((a, b) => (a.lastUpdate ?? -1) - (b.lastUpdate ?? -1))
      .map(record => withIds(this.options.type, record, newIds))
    return this.receiving(copies.map(copy => this.rename(copy, userId)))
  }

  /** Record ids contain the user's id, so both are replaced. */
  protected rename(record: T, guestId: string): T {
    const { userId } = this.owner
    const { id, userName } = record
    return this.options.type.copy(record, {
      userId,
      ...(id !== undefined && { id: id.replaceAll(guestId, userId) }),
      ...(userName !== undefined && { userName: displayName() }),
    } as Partial<T>)
  }

  /** The changes that add records which were moved to this learner. Newer existing records stay. */
  async receiving(records: readonly T[]): Promise<Change[]> {
    const known = await this.known(records)
    const timeOf = (record?: T) => record?.lastUpdate ?? -1
    return this.saving(
      records.filter(record => {
        const existing = known.get(this.keyOf(record))
        // Some keys don't contain the user's id; then this is the guest's own row.
        const isMoved = existing?.userId !== record.userId
        return !existing || isMoved || timeOf(existing) < timeOf(record)
      }),
    )
  }

  /** Sends the waiting changes in the background. What fails is sent with the next synchronisation. */
  send() {
    this.owner.changed()
    if (this.sending || !this.owner.hasAccount || !network.isOnline) return
    this.sending = true
    const sent = this.exchanges.take<unknown>(async () => {
      this.sending = false
      if (this.options.addsUp) return this.exchange()
      await this.beginExchange()
      return this.push()
    })
    sent.catch(error => this.tell(error))
  }

  /** Fetches changes of other devices, then sends the waiting ones. Returns whether anything was new. */
  async synchronise(): Promise<boolean> {
    return this.owner.hasAccount && this.exchanges.take(() => this.exchange())
  }

  /** Waits until nothing is being sent or fetched. */
  async rest(): Promise<void> {
    await this.exchanges.take(async () => {})
  }

  protected async exchange(): Promise<boolean> {
    await this.beginExchange()
    const hasNews = await this.pull().catch(async error => {
      // A device that has no room for news still sends what waits.
      if (isFull(error)) await this.push()
      throw error
    })
    await this.push()
    await this.pushRefused()
    return hasNews
  }

  /**
   * After a restore of the service, everything that it has lost is sent again, and not only the latest change. What
   * it sends may lack it, or include what others have sent again.
   */
  protected async beginExchange() {
    if ((await this.loadWaiting()).length) await this.owner.checkService()
  }

  protected async pull(): Promise<boolean> {
    const { owner, options } = this
    if (!options.fetch) return false
    let hasNews = false
    const isFirst = !(await this.isKnown())
    let since = await this.knownMark()
    let asked: Promise<Reply<readonly T[]>> | undefined = options.fetch(owner, since)
    while (asked) {
      const reply: Reply<readonly T[]> = await asked
      owner.signal.throwIfAborted()
      const { mark, result } = reply
      const hasMore = result.length >= partLength && mark !== undefined && mark > since
      // The next part arrives while this one is being stored.
      asked = hasMore ? options.fetch(owner, mark) : undefined
      asked?.catch(() => {})
      hasNews = (await this.take({ ...reply, since, isPart: isFirst && hasMore })) || hasNews
      since = mark ?? since
    }
    return hasNews
  }

  /** Stores records from the service. If the reply has a mark, nothing is missing up to it. */
  protected async take(reply: News<T>): Promise<boolean> {
    const { checkReply, signal, turns } = this.owner
    const { mark, since } = reply
    const known = this.knowing(this.markId, reply)
    if (mark !== undefined) await checkReply(reply)
    return turns.take(async () => {
      // What changed since a mark isn't enough for a device that has to begin again.
      if (since !== undefined && since !== (await this.knownMark())) {
        throw new CallFailure('network', 'The service was restored meanwhile')
      }
      const hasNews = await this.isNews(reply.result)
      const changes = await this.merging(reply.result)
      signal.throwIfAborted()
      await this.database.write(changes, known)
      return hasNews
    })
  }

  protected knowing(id: string, { mark, start, isPart }: Omit<News<unknown>, 'result'>): Change[] {
    const known = KnownMark.create({ id, isPart, mark, start })
    return mark === undefined ? [] : this.knownMarks.saving([known])
  }

  /** Stores the service's records, except where a later change made here is still waiting. */
  protected merging(records: readonly T[]): Change[] | Promise<Change[]> {
    const newer = 'EXISTS (SELECT 1 FROM Waiting WHERE id = ? AND CAST(time AS INTEGER) > ?)'
    return this.store.savingUnless(newer, records, record => [
      this.waitingId(this.keyOf(record)),
      record.lastUpdate ?? -1,
    ])
  }

  /** When another device has changed the same records meanwhile, fetches them and tries again. */
  protected async push(triesLeft = 3): Promise<void> {
    try {
      await this.pushAll()
    } catch (error) {
      if (codeOf(error) !== refusals.changedMeanwhile || triesLeft === 0) throw error
      await this.pull()
      await this.push(triesLeft - 1)
    }
  }

  protected async pushAll(given?: readonly Waiting[]): Promise<void> {
    const waiting = given ?? (await this.loadUnsent())
    const mark = this.options.addsUp && waiting.length ? await this.knownMark() : undefined
    for (let start = 0; start < waiting.length; start += largestPush) {
      await this.pushPart(waiting.slice(start, start + largestPush), mark)
    }
  }

  /**
   * During an update, and with an app from a store, the service may be older than the app and refuse what it will
   * accept after its own update. One of the changes tells whether that time has come.
   */
  private async pushRefused() {
    const refused = (await this.loadWaiting()).filter(({ isRefused }) => isRefused)
    if (!refused.length) return
    const mark = this.options.addsUp ? await this.knownMark() : undefined
    // Another one each time, since some may never be accepted.
    const [one] = refused.splice(Math.floor(Math.random() * refused.length), 1)
    if (!(await this.pushPart([one!], mark))) return
    for (let start = 0; start < refused.length; start += largestPush) {
      await this.pushPart(refused.slice(start, start + largestPush), mark)
    }
  }

  /**
   * Sends records. Those that the service refuses are skipped, so that they don't block later ones. Returns whether
   * it accepted them.
   */
  protected async deliver(records: T[], asking: RequestOptions): Promise<boolean> {
    try {
      await this.options.push(this.owner, records, asking)
      return true
    } catch (error) {
      if (codeOf(error) !== refusals.impossible) throw error
      console.error(`${this.kind} stays on this device: ${error}`)
      return false
    }
  }

  /**
   * If the service rejects a batch, its records are sent one by one, so that a bad one doesn't block
   * the others. With a `mark`, the service refuses records that another device has changed since. Returns whether
   * nothing is left of the changes.
   */
  protected async pushPart(waiting: readonly Waiting[], mark?: number): Promise<boolean> {
    const records = await this.recordsOf(waiting)
    this.owner.signal.throwIfAborted()
    const request = newUuid()
    const asking = { request, mark }
    const isHere = records.length > 0
    if (waiting.length === 1 && isHere) {
      if (!(await this.deliver(records, asking))) {
        await this.database.write(this.refusing(waiting[0]!))
        return false
      }
    } else if (isHere) {
      try {
        await this.options.push(this.owner, records, asking)
      } catch (error) {
        if (codeOf(error) !== refusals.impossible) throw error
        for (const row of waiting) await this.pushPart([row], mark)
        return false
      }
    }
    await this.database
      .write(this.settling(waiting, isHere ? request : undefined))
      // A full device has room only for the end of the waiting.
      .catch(error => {
        if (!isFull(error)) throw error
        return this.database.write(this.settling(waiting))
      })
    return true
  }

  private refusing({ id, time }: Waiting): Change[] {
    const sql = 'UPDATE Waiting SET isRefused = 1 WHERE id = ? AND time = ?'
    return [{ sql, values: [id ?? null, String(time)] }]
  }

  protected loadWaiting(): Promise<Waiting[]> {
    return this.waiting.load('userId = ? AND kind = ? ORDER BY id', [this.owner.userId, this.kind])
  }

  /** Without what the service has refused. */
  protected async loadUnsent(): Promise<Waiting[]> {
    return (await this.loadWaiting()).filter(({ isRefused }) => !isRefused)
  }

  /** The changes that store what waits for the service; none for guests. */
  protected savingWaiting(waiting: readonly Waiting[]): Change[] {
    return this.owner.hasAccount ? this.waiting.saving(waiting) : []
  }

  /**
   * Ends the waiting of sent changes, except for records that were changed again meanwhile. If the service has
   * accepted the `request`, its content is remembered.
   */
  protected settling(waiting: readonly Waiting[], request?: string): Change[] {
    if (!waiting.length) return []
    const values = waiting.flatMap(({ id, time }) => [id ?? null, String(time)])
    return [
      { sql: 'DELETE FROM Waiting WHERE id = ? AND time = ?', values },
      ...this.sent.saving(
        request ? remembering(this.kind, this.owner.userId, request, waiting) : [],
      ),
    ]
  }

  /**
   * Lets everything wait again that the service has lost. `missing` are the requests that it doesn't know.
   * Call within a turn.
   */
  async sendAgain(missing: MissingRequests): Promise<void> {
    const { userId } = this.owner
    const sent = await this.sent.load('userId = ? AND kind = ?', [userId, this.kind])
    const lost = sent.filter(({ request }) => missing.answered.has(request))
    const changes = lost.filter(({ content }) => content).map(waitingAgain)
    const records = new Map((await this.stored(changes)).map(one => [this.keyOf(one), one]))
    const waiting = await this.loadWaiting()
    const later = new Set(waiting.map(({ id }) => id))
    const all = [
      ...(await this.allAsWaiting(missing)),
      ...changes.map(row => {
        const record = records.get(row.recordId!)
        return (record?.lastUpdate ?? -1) >= row.time ? this.renewed(row, record!) : row
      }),
    ]
    const again = all.filter(({ id }) => !later.has(id))
    await this.database.write(
      this.savingWaiting(again),
      this.sent.removing(among('id'), [lost.map(({ id }) => id!)]),
      await this.startingAgain([...waiting, ...again], missing),
    )
  }

  /**
   * All records here, to be sent again: other devices may have sent some of them, and not come back. The service
   * keeps those that are newer.
   */
  protected async allAsWaiting(_missing: MissingRequests): Promise<Waiting[]> {
    return (await this.load()).map(record => this.toWaiting(record))
  }

  /** What waits again for a lost change to this record, which another device may have changed since. */
  protected renewed(row: Waiting, _record: T): Waiting {
    return row
  }

  /** More changes for a service that has lost something. `_waiting` is all that waits now. */
  protected async startingAgain(
    _waiting: readonly Waiting[],
    _missing: MissingRequests,
  ): Promise<Change[]> {
    return []
  }

  /** The row of `Waiting` for a changed record. */
  protected toWaiting(record: T, more: Partial<Waiting> = {}): Waiting {
    const recordId = this.keyOf(record)
    return Waiting.create({
      id: this.waitingId(recordId),
      kind: this.kind,
      recordId,
      userId: this.owner.userId,
      time: record.lastUpdate ?? -1,
      // A deleted record is stored as a whole, since its own row will be gone.
      content:
        record.status === Status.deleted ? JSON.stringify(toJson(this.options.type, record)) : '',
      ...more,
    })
  }

  protected waitingId = (recordId: Id) => `${this.kind} ${recordId}`

  /**
   * Whether everything was fetched from the service at least once; before that, a missing record may
   * still exist there.
   */
  async isKnown() {
    const { isPart, mark } = await this.loadMark()
    return mark >= 0 && !isPart
  }

  protected async knownMark(): Promise<number> {
    return (await this.loadMark()).mark
  }

  private async loadMark(): Promise<KnownMark> {
    const [known] = await this.knownMarks.load('id = ?', [this.markId])
    return known ?? KnownMark.create({ mark: -1 })
  }

  protected get markId() {
    return [this.kind, this.owner.userId, this.owner.appId].join(' ')
  }

  protected keyOf = (record: T) => keyOf(this.options.type, record) ?? ''

  /** The stored versions of these records. */
  protected find(records: readonly T[]): Promise<T[]> {
    return this.store.load(among(keyColumn(this.options.type)), [records.map(this.keyOf)])
  }

  /** The stored versions of these records, by key. */
  protected async known(records: readonly T[]): Promise<Map<Id, T>> {
    return new Map((await this.find(records)).map(record => [this.keyOf(record), record]))
  }

  /** The records to send for these changes. */
  protected async recordsOf(waiting: readonly Waiting[]): Promise<T[]> {
    const deleted = waiting.flatMap(({ content }) =>
      content ? [fromJson(this.options.type, JSON.parse(content) as Json)] : [],
    )
    return [...(await this.stored(waiting)), ...deleted]
  }

  protected stored(waiting: readonly Waiting[]): Promise<T[]> {
    const ids = waiting.map(({ recordId }) => recordId)
    return this.store.load(among(keyColumn(this.options.type)), [ids])
  }

  /** Ignores records that this device sent itself: these differ at most in their time. */
  private async isNews(records: readonly T[]): Promise<boolean> {
    if (!records.length) return false
    const { type } = this.options
    const textOf = (record: T) => JSON.stringify(toRow(type, { ...record, lastUpdate: undefined }))
    const known = await this.known(records)
    return records.some(record => {
      const before = known.get(this.keyOf(record))
      return !before || textOf(before) !== textOf(record)
    })
  }

  private tell(error: unknown) {
    if (this.owner.signal.aborted) return
    console.warn(`${this.kind} still waits: ${error}`)
    this.owner.failed(error)
  }
}

/** The service's error code, or nothing when there was no response. */
export const codeOf = (error: unknown) => (error as { code?: number }).code
