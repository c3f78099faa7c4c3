import { KnownMark, Sent, Waiting } from '../../../shared/records'
import { Status } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { fromJson, toJson } from '../../../shared/records/json'
import { keyOf, type RecordType, simpleName } from '../../../shared/records/record'
import { keyColumn } from '../../../shared/records/row'
import type { Change } from '../../storage/connection'
import { type Argument, among, type Database, type Store } from '../../storage/store'
import type { Owner } from './owner'
import { remembering, waitingAgain } from './recovery'
import {
  type ChangeContent,
  type ChangeKind,
  readChange,
  type WaitingChange,
  writeChange,
} from './waiting-change'

/** Fields that all records of a learner have. */
export interface Owned {
  appId?: Id
  id?: Id
  userId?: string
  userName?: string
  lastUpdate?: number
  status?: number
}

export interface LocalTableOptions<T extends Owned> {
  readonly type: RecordType<T>
  readonly database?: 'learner' | 'account'
  /**
   * Whether the learner can delete records. They have no rows any more, but `Sent` keeps what tells of them: a change
   * made here has to be later, and a service that was restored gets the deletion again.
   */
  readonly keepsDeleted?: boolean
}

/** A learner's records of one type on this device, and the changes to them that wait for the service. */
export class LocalTable<T extends Owned> {
  readonly type: RecordType<T>
  readonly database: Database
  readonly store: Store<T>
  readonly waiting: Store<Waiting>
  readonly sent: Store<Sent>
  private readonly knownMarks: Store<KnownMark>
  /** The name of the type in `Waiting`, `Sent` and `KnownMark`. */
  readonly kind: string

  constructor(
    readonly owner: Owner,
    private readonly options: LocalTableOptions<T>,
    private readonly waits: ChangeKind,
  ) {
    const { type, database = 'learner' } = options
    this.type = type
    this.database = owner.databases[database]
    this.store = this.database.store(type)
    this.waiting = this.database.store(Waiting)
    this.sent = this.database.store(Sent)
    this.knownMarks = this.database.store(KnownMark)
    this.kind = simpleName(type)
  }

  /** The learner's records that match the condition. */
  load(where = 'true', args: readonly Argument[] = []): Promise<T[]> {
    return this.store.load(`userId = ? AND (${where})`, [this.owner.userId, ...args])
  }

  readonly keyOf = (record: T) => keyOf(this.type, record) ?? ''

  /** The changes that save records and let them wait for the service. */
  saving(records: readonly T[]): Change[] {
    return [
      ...this.store.saving(records),
      ...this.savingWaiting(records.map(record => this.toWaiting(record))),
    ]
  }

  /** The known versions of these records by key, also of deleted ones. */
  async known(records: readonly T[]): Promise<Map<Id, T>> {
    const keys = records.map(this.keyOf)
    const deleted = this.options.keepsDeleted
      ? await this.sent.load(among('id'), [keys.map(this.waitingId)])
      : []
    const stored = await this.store.load(among(keyColumn(this.type)), [keys])
    const all = [...this.deletedIn(deleted.map(row => this.again(row))), ...stored]
    return new Map(all.map(record => [this.keyOf(record), record]))
  }

  /** The learner's stored records to which these changes belong. */
  stored(waiting: readonly WaitingChange[]): Promise<T[]> {
    const ids = waiting.map(({ recordId }) => recordId)
    return this.load(among(keyColumn(this.type)), [ids])
  }

  /** The changes that remember which of the service's records are deleted. */
  keepingDeleted(records: readonly T[]): Change[] {
    const sentAt = Date.now()
    const deleted = this.options.keepsDeleted
      ? records.filter(({ status }) => status === Status.deleted)
      : []
    return this.sent.saving(
      deleted.map(record => Sent.create({ ...writeChange(this.toWaiting(record)), sentAt })),
    )
  }

  /** The deletions that came from the service. */
  async loadDeleted(): Promise<WaitingChange[]> {
    if (!this.options.keepsDeleted) return []
    const own = [this.owner.userId, this.kind]
    const rows = await this.sent.load("userId = ? AND kind = ? AND request = ''", own)
    return rows.map(row => this.again(row))
  }

  /** The records to send for these changes. */
  async recordsOf(waiting: readonly WaitingChange[]): Promise<T[]> {
    return [...(await this.stored(waiting)), ...this.deletedIn(waiting)]
  }

  private deletedIn(changes: readonly WaitingChange[]): T[] {
    return changes.flatMap(({ content }) =>
      content.is === 'deletion' ? fromJson(this.type, content.value) : [],
    )
  }

  async loadWaiting(): Promise<WaitingChange[]> {
    const own = [this.owner.userId, this.kind]
    const rows = await this.waiting.load('userId = ? AND kind = ? ORDER BY id', own)
    return rows.map(row => readChange(this.waits, row))
  }

  /** Without what the service has refused. */
  async loadUnsent(): Promise<WaitingChange[]> {
    return (await this.loadWaiting()).filter(({ isRefused }) => !isRefused)
  }

  /** What was sent waits again. */
  again(row: Sent): WaitingChange {
    return readChange(this.waits, waitingAgain(row))
  }

  /** The changes that store what waits for the service; none for guests. */
  savingWaiting(waiting: readonly WaitingChange[]): Change[] {
    return this.owner.hasAccount ? this.waiting.saving(waiting.map(writeChange)) : []
  }

  /** The row of `Waiting` for a changed record. */
  toWaiting(record: T, content: ChangeContent = this.ownContent(record)): WaitingChange {
    const recordId = this.keyOf(record)
    const row = Waiting.create({
      id: this.waitingId(recordId),
      kind: this.kind,
      recordId,
      userId: this.owner.userId,
      time: record.lastUpdate ?? -1,
    })
    return { ...row, content }
  }

  private ownContent(record: T): ChangeContent {
    return record.status === Status.deleted
      ? { is: 'deletion', value: toJson(this.type, record) }
      : { is: 'row' }
  }

  readonly waitingId = (recordId: Id) => `${this.kind} ${recordId}`

  /**
   * Ends the waiting of sent changes, except for records that were changed again meanwhile. If the service has
   * accepted the `request`, its content is remembered.
   */
  settling(waiting: readonly WaitingChange[], request?: string): Change[] {
    if (!waiting.length) return []
    const values = waiting.flatMap(({ id, time }) => [id ?? null, String(time)])
    return [
      { sql: 'DELETE FROM Waiting WHERE id = ? AND time = ?', values },
      ...this.sent.saving(
        request ? remembering(this.kind, this.owner.userId, request, waiting.map(writeChange)) : [],
      ),
    ]
  }

  /** Whether everything was fetched from the service at least once. */
  async isKnown(): Promise<boolean> {
    const { isPart, mark } = await this.loadMark()
    return mark >= 0 && !isPart
  }

  /** The mark up to which all of the service's records are here, or -1. */
  async knownMark(): Promise<number> {
    return (await this.loadMark()).mark
  }

  private async loadMark(): Promise<KnownMark> {
    const [known] = await this.knownMarks.load('id = ?', [this.markId])
    return known ?? KnownMark.create({ mark: -1 })
  }

  /** The changes that remember the mark of a reply, if it has one. */
  knowing({ isPart, mark, start }: Partial<KnownMark>, id = this.markId): Change[] {
    const known = KnownMark.create({ id, isPart, mark, start })
    return mark === undefined ? [] : this.knownMarks.saving([known])
  }

  /** The changes that let the next synchronisation fetch everything. */
  forgettingMark(): Change[] {
    return this.knownMarks.removing('id = ?', [this.markId])
  }

  get markId() {
    return [this.kind, this.owner.userId, this.owner.appId].join(' ')
  }
}
