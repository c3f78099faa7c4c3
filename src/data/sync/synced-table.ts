import { displayName } from '../../core/session'
import { network } from '../../device/network'
import { laterThan } from '../../model/basics/merge'
import { KnownMark, Waiting } from '../../model/records'
import type { Id } from '../../model/records/fields'
import { fromJson, type Json, toJson } from '../../model/records/json'
import { keyOf, type RecordType, simpleName } from '../../model/records/record'
import { withIds } from '../../model/records/replace-ids'
import { keyColumn, toRow } from '../../model/records/row'
import { refusals } from '../../model/wire/refusals'
import type { Asking, Reply } from '../../remote'
import type { Change } from '../../storage/connection'
import { type Argument, among, type Database, type Store } from '../../storage/store'
import type { Owner } from './owner'
import { Turns } from './turns'

/** What is special about a kind of a learner's records that the service keeps too. */
export interface SyncedTableOptions<T extends object> {
  readonly type: RecordType<T>
  readonly database?: 'learner' | 'account'
  /** The learner's records that changed since a mark; absent where they are only asked for one by one. */
  fetch?(owner: Owner, since: number): Promise<Reply<readonly T[]>>
  /** What several devices add to has to build on the service's latest, so it hands on the `mark`. */
  push(owner: Owner, records: T[], asking: Asking): Promise<unknown>
  /** Whether a change asks for the service's latest before it goes up. */
  readonly addsUp?: boolean
  /** Whether the service knows nothing that the record could belong to, as with a topic made here. */
  staysHere?(record: T): boolean
}

/** What records of a learner have in common. */
export interface Owned {
  appId?: Id
  id?: Id
  userId?: string
  userName?: string
  lastUpdate?: number
  status?: number
}

const largestPush = 500

/**
 * One table of a learner's records. Reading and saving never wait for the service: what changed is
 * noted in `Waiting` together with the change, goes up when it can, and leaves the note then.
 * `docs/synchronisation.md` tells the rules.
 */
export class SyncedTable<T extends Owned> {
  protected readonly database: Database
  protected readonly store: Store<T>
  protected readonly exchanges = new Turns()
  protected readonly waiting: Store<Waiting>
  private readonly marks: Store<KnownMark>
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
    this.marks = this.database.store(KnownMark)
    this.kind = simpleName(type)
  }

  /** The learner's records for which the condition holds. */
  load(where = 'true', args: readonly Argument[] = []): Promise<T[]> {
    return this.store.load(`userId = ? AND (${where})`, [this.owner.userId, ...args])
  }

  /** What the learner changed is newer than what it builds on, also where the device's clock is slow. */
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

  /** The changes that save records of the learner, to be made together with others. */
  saving(records: readonly T[]): Change[] {
    return [...this.store.saving(records), ...this.noting(records.map(record => this.note(record)))]
  }

  /** The changes that make a guest's records those of this learner. Takes place within a turn. */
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

  /** The changes that follow when what the records are about gets other ids. Takes place within a turn. */
  async following(column: string, newIds: ReadonlyMap<Id, Id>): Promise<Change[]> {
    const { type } = this.options
    const records = await this.load(among(column), [[...newIds.keys()]])
    return [
      ...this.store.removing(among(keyColumn(type)), [records.map(this.keyOf)]),
      ...(await this.receiving(records.map(record => withIds(type, record, newIds)))),
    ]
  }

  /** Keys are made of ids, the learner's among them. */
  protected rename(record: T, guestId: string): T {
    const { userId } = this.owner
    const { id, userName } = record
    return this.options.type.copy(record, {
      userId,
      ...(id !== undefined && { id: id.replaceAll(guestId, userId) }),
      ...(userName !== undefined && { userName: displayName() }),
    } as Partial<T>)
  }

  /** The changes that take in records which bear this learner's name by now. */
  async receiving(records: readonly T[]): Promise<Change[]> {
    const known = await this.known(records)
    const timeOf = (record?: T) => record?.lastUpdate ?? -1
    return this.saving(
      records.filter(record => {
        const existing = known.get(this.keyOf(record))
        // Keys of some kinds don't name the user: then this is the guest's row itself.
        const isMoved = existing?.userId !== record.userId
        return !existing || isMoved || timeOf(existing) < timeOf(record)
      }),
    )
  }

  /** After each change: brings up what waits. Nobody has to wait for that: what fails goes up with the next synchronisation. */
  send() {
    this.owner.changed()
    if (this.sending || !this.owner.hasAccount || !network.isOnline) return
    this.sending = true
    const sent = this.exchanges.take<unknown>(() => {
      this.sending = false
      return this.options.addsUp ? this.exchange() : this.push()
    })
    sent.catch(error => this.tell(error))
  }

  /** Takes in what other devices changed, then brings up what waits. Returns whether there was news. */
  async synchronise(): Promise<boolean> {
    return this.owner.hasAccount && this.exchanges.take(() => this.exchange())
  }

  protected async exchange(): Promise<boolean> {
    const hasNews = await this.pull()
    await this.push()
    return hasNews
  }

  protected async pull(): Promise<boolean> {
    const { owner, options } = this
    if (!options.fetch) return false
    const since = await this.knownMark()
    const { result, mark } = await options.fetch(owner, since)
    return this.take(result, mark)
  }

  /** Takes in records of the service; `mark` says up to which change they are all. */
  protected take(records: readonly T[], mark?: number): Promise<boolean> {
    const { signal, turns } = this.owner
    const known =
      mark === undefined ? [] : this.marks.saving([KnownMark.create({ id: this.markId, mark })])
    return turns.take(async () => {
      const hasNews = await this.isNews(records)
      const changes = await this.merging(records)
      signal.throwIfAborted()
      await this.database.write(changes, known)
      return hasNews
    })
  }

  /** The service's record stays unless the learner changed it later here and that still waits. */
  protected merging(records: readonly T[]): Change[] | Promise<Change[]> {
    const newer = 'EXISTS (SELECT 1 FROM Waiting WHERE id = ? AND CAST(time AS INTEGER) > ?)'
    return this.store.savingUnless(newer, records, record => [
      this.noteId(this.keyOf(record)),
      record.lastUpdate ?? -1,
    ])
  }

  /** Another device may have changed the same since the latest came. */
  protected async push(triesLeft = 3): Promise<void> {
    try {
      await this.pushAll()
    } catch (error) {
      if (codeOf(error) !== refusals.changedMeanwhile || triesLeft === 0) throw error
      await this.pull()
      await this.push(triesLeft - 1)
    }
  }

  protected async pushAll(): Promise<void> {
    const notes = await this.loadNotes()
    const mark = notes.length ? await this.knownMark() : -1
    for (let start = 0; start < notes.length; start += largestPush) {
      await this.pushPart(notes.slice(start, start + largestPush), mark)
    }
  }

  /** Hands them to the service. What it will never take must not keep back what comes later. */
  protected async deliver(records: T[], asking: Asking): Promise<void> {
    try {
      await this.options.push(this.owner, records, asking)
    } catch (error) {
      if (codeOf(error) !== refusals.impossible) throw error
      console.error(`${this.kind} stays on this device: ${error}`)
    }
  }

  /** One record that the service will never take must not keep back the others. */
  private async pushPart(notes: readonly Waiting[], mark: number): Promise<void> {
    const records = await this.recordsOf(notes)
    this.owner.signal.throwIfAborted()
    if (notes.length === 1 && records.length) await this.deliver(records, { mark })
    else if (records.length) {
      try {
        await this.options.push(this.owner, records, { mark })
      } catch (error) {
        if (codeOf(error) !== refusals.impossible) throw error
        for (const note of notes) await this.pushPart([note], mark)
        return
      }
    }
    await this.database.write(this.settling(notes))
  }

  protected loadNotes(): Promise<Waiting[]> {
    return this.waiting.load('userId = ? AND kind = ? ORDER BY id', [this.owner.userId, this.kind])
  }

  /** Notes of records that wait; none for a guest. */
  protected noting(notes: readonly Waiting[]): Change[] {
    return this.owner.hasAccount ? this.waiting.saving(notes.filter(note => note.id)) : []
  }

  /** A record that changed again since it was read goes on waiting. */
  protected settling(notes: readonly Waiting[]): Change[] {
    const values = notes.flatMap(({ id, time }) => [id ?? null, String(time)])
    return notes.length ? [{ sql: 'DELETE FROM Waiting WHERE id = ? AND time = ?', values }] : []
  }

  /** A note that the record waits; one without an id for records that stay here. */
  protected note(record: T, more: Partial<Waiting> = {}): Waiting {
    const recordId = this.keyOf(record)
    return Waiting.create({
      id: this.options.staysHere?.(record) ? undefined : this.noteId(recordId),
      kind: this.kind,
      recordId,
      userId: this.owner.userId,
      time: record.lastUpdate ?? -1,
      // The row of a deleted record is gone when its turn comes.
      content: record.status === -1 ? JSON.stringify(toJson(this.options.type, record)) : '',
      ...more,
    })
  }

  protected noteId = (recordId: Id) => `${this.kind} ${recordId}`

  /** Whether the service has told all it knows: only then is a missing record really missing. */
  async isKnown() {
    return (await this.knownMark()) >= 0
  }

  protected async knownMark(): Promise<number> {
    const [known] = await this.marks.load('id = ?', [this.markId])
    return known?.mark ?? -1
  }

  private get markId() {
    return [this.kind, this.owner.userId, this.owner.appId].join(' ')
  }

  protected keyOf = (record: T) => keyOf(this.options.type, record) ?? ''

  /** The stored records with the keys of these. */
  protected find(records: readonly T[]): Promise<T[]> {
    return this.store.load(among(keyColumn(this.options.type)), [records.map(this.keyOf)])
  }

  /** The same, by their keys. */
  protected async known(records: readonly T[]): Promise<Map<Id, T>> {
    return new Map((await this.find(records)).map(record => [this.keyOf(record), record]))
  }

  /** What goes up for these notes. */
  protected async recordsOf(notes: readonly Waiting[]): Promise<T[]> {
    const deleted = notes.flatMap(({ content }) =>
      content ? [fromJson(this.options.type, JSON.parse(content) as Json)] : [],
    )
    return [...(await this.stored(notes)), ...deleted]
  }

  protected stored(notes: readonly Waiting[]): Promise<T[]> {
    const ids = notes.map(({ recordId }) => recordId)
    return this.store.load(among(keyColumn(this.options.type)), [ids])
  }

  /** The service also tells what this device told it, at most with another time. */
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
    if (!this.owner.signal.aborted) console.warn(`${this.kind} still waits: ${error}`)
  }
}

/** Why the service refused, or nothing when it didn't answer. */
export const codeOf = (error: unknown) => (error as { code?: number }).code
