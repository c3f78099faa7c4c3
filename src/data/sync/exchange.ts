import { inParts } from '../../../shared/basics/group'
import { newUuid } from '../../../shared/basics/uuid'
import type { Id } from '../../../shared/records/fields'
import { toRow } from '../../../shared/records/row'
import { partLength } from '../../../shared/wire/limits'
import { refusals } from '../../../shared/wire/refusals'
import { network } from '../../device/network'
import { CallFailure, isRefusedForGood, type Reply, type RequestOptions } from '../../remote'
import { type Change, isFull } from '../../storage/connection'
import type { LocalTable, LocalTableOptions, Owned } from './local-table'
import { Mutex } from './mutex'
import type { Owner } from './owner'
import type { MissingRequests } from './recovery'
import type { ChangeKind, WaitingChange } from './waiting-change'

/** All that differs between the synchronisation of a learner's tables. */
export interface SyncedTableOptions<T extends Owned> extends LocalTableOptions<T> {
  /** How to merge what several devices have changed. */
  readonly merging: Merging<T>
  /** Fetches the records that changed since a mark. Missing if records are only requested one by one. */
  fetch?(owner: Owner, since: number): Promise<Reply<readonly T[]>>
  /** Fetches and stores what changed, if it takes more than one request. Returns whether anything was new. */
  pull?(): Promise<boolean>
  /**
   * Sends records in one request with this id. Where several devices add to a record, it carries the
   * `mark` that the change is based on.
   */
  push(owner: Owner, records: T[], asking: RequestOptions): Promise<unknown>
  /** Shows the records where the app keeps a copy of them. Called after they have changed. */
  apply?(): Promise<void>
  /** The learner's id of a record that was a guest's, if the guest's doesn't contain the user's id. */
  newKey?(record: T): Id
}

/**
 * A way to merge what several devices have changed. These objects contain all that differs between the ways; see
 * `docs/synchronisation.md` for which data uses which. Except for sending, everything is called while holding
 * `owner.mutex`.
 */
export interface Merging<T extends Owned> {
  /** What the waiting changes contain. */
  readonly waits: ChangeKind
  /** Whether the latest records must be fetched before a change is sent. */
  readonly addsUp?: boolean

  /** The changes that store the service's records, together with what waits here. */
  merge(here: LocalTable<T>, theirs: readonly T[]): Promise<Change[]>
  /** The changes that add records to the learner's, such as those of a guest. */
  receive(here: LocalTable<T>, records: readonly T[]): Promise<Change[]>

  /** The records to send for these changes, if they aren't the stored and the deleted ones. */
  recordsOf?(here: LocalTable<T>, waiting: readonly WaitingChange[]): Promise<T[]>
  /** Sends what the service must have before anything is fetched. */
  pushFirst?(exchange: Exchange<T>): Promise<void>
  /** Sends what waits, if it isn't simply sent some records at a time. */
  push?(exchange: Exchange<T>): Promise<void>

  /**
   * What waits again after a restore of the service, besides the changes that this device has sent. Other devices may
   * have sent some of the records here, and not come back.
   */
  waitAgain(here: LocalTable<T>, missing: MissingRequests): Promise<WaitingChange[]>
  /** What waits again for a lost change to this record, if another device may have changed it since. */
  renew?(here: LocalTable<T>, lost: WaitingChange, record: T): WaitingChange
  /** More changes for a service that has lost something. `waiting` is all that waits now. */
  startAgain?(
    here: LocalTable<T>,
    waiting: readonly WaitingChange[],
    missing: MissingRequests,
  ): Promise<Change[]>
}

/** What the service tells. If it has a mark, it has all changes `since` the one before. */
export interface News<T> extends Reply<readonly T[]> {
  readonly since?: number
  /** Whether later parts of the first synchronisation will follow. */
  readonly isPart?: boolean
}

/** The maximum number of records in one request. The service takes twice as many. */
export const largestPush = 500

/** How long screens can read from the database between two parts of the changes, which each keep it busy. */
const screensMs = 100

/** Exchanges the records of one table with the service. */
export class Exchange<T extends Owned> {
  /** Sends or fetches one thing at a time. The owner's mutex is for changes on this device. */
  private readonly requests = new Mutex()
  private isPlanned = false

  constructor(
    readonly here: LocalTable<T>,
    private readonly options: SyncedTableOptions<T>,
  ) {}

  /** Sends the waiting changes in the background. What fails is sent with the next synchronisation. */
  send() {
    const { owner } = this.here
    owner.changed()
    if (this.isPlanned || !owner.hasAccount || !network.isOnline) return
    this.isPlanned = true
    const sent = this.runExclusive<unknown>(async () => {
      this.isPlanned = false
      if (this.options.merging.addsUp) return this.synchronise()
      await this.prepare()
      return this.push()
    })
    sent.catch(error => {
      if (owner.signal.aborted) return
      console.warn(`${this.here.kind} was not sent, and waits: ${error}`)
      owner.failed(error)
    })
  }

  /** Works while nothing else of this table is sent or fetched. */
  runExclusive<R>(work: () => Promise<R>): Promise<R> {
    return this.requests.runExclusive(work)
  }

  /** Fetches changes of other devices, then sends the waiting ones. Returns whether anything was new. */
  async synchronise(): Promise<boolean> {
    await this.prepare()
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
   * Has to come first: if the service was restored from a backup, all that it has lost waits again by now, and what it
   * must have before anything is fetched is sent.
   */
  private async prepare() {
    const { here, options } = this
    if ((await here.loadWaiting()).length) await here.owner.checkService()
    await options.merging.pushFirst?.(this)
  }

  private async pull(): Promise<boolean> {
    const { here, options } = this
    if (options.pull) return options.pull()
    if (!options.fetch) return false
    const { owner } = here
    let hasNews = false
    const isFirst = !(await here.isKnown())
    let since = await here.knownMark()
    let asked: Promise<Reply<readonly T[]>> | undefined = options.fetch(owner, since)
    while (asked) {
      const reply: Reply<readonly T[]> = await asked
      owner.signal.throwIfAborted()
      const { mark, result } = reply
      const hasMore = result.length >= partLength && mark !== undefined && mark > since
      // The next part arrives while this one is being stored.
      asked = hasMore ? options.fetch(owner, mark) : undefined
      asked?.catch(() => {})
      hasNews = (await this.storeReply({ ...reply, since, isPart: isFirst && hasMore })) || hasNews
      since = mark ?? since
      if (asked) await new Promise(resolve => setTimeout(resolve, screensMs))
    }
    return hasNews
  }

  /** Stores records from the service. If the reply has a mark, nothing is missing up to it. */
  async storeReply(reply: News<T>): Promise<boolean> {
    const { here, options } = this
    const { owner } = here
    const { mark, since } = reply
    const known = here.knowing(reply)
    if (mark !== undefined) await owner.checkReply(reply)
    const hasNews = await owner.mutex.runExclusive(async () => {
      // What changed since a mark isn't enough for a device that has to begin again.
      if (since !== undefined && since !== (await here.knownMark())) {
        throw new CallFailure('network', 'The service was restored meanwhile')
      }
      const hasNews = await this.isNews(reply.result)
      const changes = await options.merging.merge(here, reply.result)
      owner.signal.throwIfAborted()
      await here.database.write(changes, known)
      return hasNews
    })
    if (hasNews) await options.apply?.()
    return hasNews
  }

  /** Ignores records that this device sent itself: these differ at most in their time. */
  private async isNews(records: readonly T[]): Promise<boolean> {
    if (!records.length) return false
    const { here } = this
    const textOf = (record: T) =>
      JSON.stringify(toRow(here.type, { ...record, lastUpdate: undefined }))
    const known = await here.known(records)
    return records.some(record => {
      const before = known.get(here.keyOf(record))
      return !before || textOf(before) !== textOf(record)
    })
  }

  /** When another device has changed the same records meanwhile, fetches them and tries again. */
  private async push(triesLeft = 3): Promise<void> {
    const { here, options } = this
    try {
      if (options.merging.push) await options.merging.push(this)
      else await this.pushAll(await here.loadUnsent())
    } catch (error) {
      if (codeOf(error) !== refusals.changedMeanwhile || triesLeft === 0) throw error
      await this.pull()
      await this.push(triesLeft - 1)
    }
  }

  /**
   * During an update, and with an app from a store, the service may be older than the app and refuse what it will
   * accept after its own update. One of the changes tells whether that time has come.
   */
  private async pushRefused() {
    const refused = (await this.here.loadWaiting()).filter(({ isRefused }) => isRefused)
    if (!refused.length) return
    // Another one each time, since some may never be accepted.
    const [one] = refused.splice(Math.floor(Math.random() * refused.length), 1)
    if (await this.pushPart([one!], await this.baseMark())) await this.pushAll(refused)
  }

  /** Sends changes, some at a time. Of a full account, the service takes deletions alone, which make room for the rest. */
  async pushAll(waiting: readonly WaitingChange[]): Promise<void> {
    const mark = waiting.length ? await this.baseMark() : undefined
    const isDeletion = ({ content }: WaitingChange) => content.is === 'deletion'
    const others = waiting.filter(change => !isDeletion(change))
    for (const changes of [waiting.filter(isDeletion), others]) {
      for (const part of inParts(changes, largestPush)) await this.pushPart(part, mark)
    }
  }

  /** Where several devices add to a record, the service refuses changes that are based on an older one. */
  private async baseMark() {
    return this.options.merging.addsUp ? this.here.knownMark() : undefined
  }

  /**
   * Sends changes in one request. If the service rejects it, they are sent in two, and so on, so that a bad one doesn't
   * block the others. With a `mark`, the service refuses records that another device has changed since.
   * Returns whether nothing is left of the changes.
   */
  async pushPart(waiting: readonly WaitingChange[], mark?: number): Promise<boolean> {
    const { here, options } = this
    const records = await (options.merging.recordsOf?.(here, waiting) ?? here.recordsOf(waiting))
    here.owner.signal.throwIfAborted()
    const request = newUuid()
    const asking = { request, mark }
    const isHere = records.length > 0
    if (waiting.length === 1 && isHere) {
      if (!(await this.deliver(records, asking))) {
        await here.database.write(refusing(waiting[0]!))
        return false
      }
    } else if (isHere) {
      try {
        await options.push(here.owner, records, asking)
      } catch (error) {
        if (!isRefusedForGood(error)) throw error
        const half = Math.ceil(waiting.length / 2)
        for (const part of inParts(waiting, half)) await this.pushPart(part, mark)
        return false
      }
    }
    await here.database
      .write(here.settling(waiting, isHere ? request : undefined))
      // A full device has room only for the end of the waiting.
      .catch(error => {
        if (!isFull(error)) throw error
        return here.database.write(here.settling(waiting))
      })
    return true
  }

  /**
   * Sends records. Those that the service refuses are skipped, so that they don't block later ones. Returns whether
   * it accepted them.
   */
  async deliver(records: T[], asking: RequestOptions): Promise<boolean> {
    const { owner, kind } = this.here
    try {
      await this.options.push(owner, records, asking)
      return true
    } catch (error) {
      if (!isRefusedForGood(error)) throw error
      console.error(`${kind} was refused, and stays on this device: ${error}`)
      return false
    }
  }
}

const refusing = ({ id, time }: WaitingChange): Change[] => [
  {
    sql: 'UPDATE Waiting SET isRefused = 1 WHERE id = ? AND time = ?',
    values: [id ?? null, String(time)],
  },
]

/** The service's error code, or nothing when there was no response. */
export const codeOf = (error: unknown) => (error as { code?: number }).code
