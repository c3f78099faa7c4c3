import { AsyncLocalStorage } from 'node:async_hooks'
import { randomBytes } from 'node:crypto'
import type { Id } from '../../shared/records/fields'
import type { Value } from '../../shared/records/row'
import type { RequestConnection } from '../basics/connection'
import { Refused, Unavailable } from '../basics/refused'

/** A list stands for the values of `among`. */
export type Argument = Value | Buffer | undefined | readonly (string | undefined)[]

/** The service's ids lie between those made on devices, which are times in milliseconds, and those of the content. */
const firstId = 2n ** 51n
const endOfIds = 2n ** 52n

/** Whether the service has given out this id, or may do so later. */
export const isServiceId = (id: Id) =>
  /^\d{16}$/.test(id) && BigInt(id) >= firstId && BigInt(id) < endOfIds

type Listener = (text: string) => void

interface Transaction<Connection> {
  readonly connection: Connection
  readonly afterCommit: (() => void)[]
  isOver: boolean
}

/** A process that has changed an owner's rows, and the owner's mark from before that. */
export type Start = readonly [id: string, mark: number]

/** Devices that were away for more starts than these can't tell any more that there was a restore. */
const keptStarts = 100

/** What a statement belongs to. Both share one `AsyncLocalStorage`, since each makes all promises slower. */
interface CallContext<Connection> {
  readonly transaction?: Transaction<Connection>
  readonly call?: Call
}

interface Call {
  readonly most: number
  /** How many characters it may still read. */
  left: number
  /** How many characters it has written. */
  written: number
  readonly begun: number
  readonly connection: RequestConnection
}

/**
 * Everything that learners have here. The SQL is SQLite's; `PostgresStore` says what differs there.
 * A statement inside `write` belongs to its transaction, so all that is begun there has to be awaited.
 */
export abstract class Store<Connection = unknown> {
  private readonly context = new AsyncLocalStorage<CallContext<Connection>>()
  private readonly listeners = new Map<string, Set<Listener>>()
  /** Names this process, or what a test takes for one. */
  private readonly start = randomBytes(9).toString('base64url')
  /** The owners for whom the start of this process is noted. */
  private readonly noted = new Set<string>()
  /** How many transactions run side by side. */
  abstract readonly mostWriting: number
  /** Called when news may have been missed. */
  onGap = () => {}

  abstract all<T>(sql: string, ...values: Argument[]): Promise<T[]>
  /** The same with each row as the list of its values, which is quicker. */
  abstract lists(sql: string, ...values: Argument[]): Promise<Value[][]>
  /** Returns how many rows changed. */
  abstract run(sql: string, ...values: Argument[]): Promise<number>
  /** Runs the same statement for many rows in turn. */
  abstract runAll(sql: string, rows: readonly (readonly Argument[])[]): Promise<void>
  /** Runs statements that make tables. */
  abstract define(sql: string): Promise<void>
  /** Runs what makes the tables, at one process at a time. */
  abstract setUp(run: () => Promise<void>): Promise<void>
  abstract columnsOf(table: string): Promise<string[]>
  abstract hasIndex(name: string): Promise<boolean>
  abstract close(): Promise<void>
  /** Runs a transaction, again if it conflicts with another one. */
  protected abstract transact<T>(run: (connection: Connection) => Promise<T>): Promise<T>
  /** Numbers that were never given out before. */
  protected abstract nextNumbers(count: number): Promise<number[]>
  /** Hands news to `deliver` at all processes of the service. */
  protected abstract broadcast(path: string, text: string): Promise<void>

  async first<T>(sql: string, ...values: Argument[]): Promise<T | undefined> {
    return (await this.all<T>(sql, ...values))[0]
  }

  /**
   * Reads a row that stays until the transaction ends: `shared` by all who build on it, or kept from them. SQLite runs
   * one transaction at a time.
   */
  locked<T>(sql: string, _isShared: boolean, ...values: Argument[]): Promise<T | undefined> {
    return this.first<T>(sql, ...values)
  }

  /**
   * Runs a call whose lists may have so many characters together, since they stay in memory. Outside of
   * transactions it ends when its connection closes.
   */
  bounded<T>(most: number, connection: RequestConnection, run: () => T): T {
    return this.context.run(
      { call: { most, left: most, written: 0, begun: performance.now(), connection } },
      run,
    )
  }

  /** Reads a list that may be as long as all others of the call, since these are given up soon. */
  apart<T>(read: () => Promise<T>): Promise<T> {
    const { call, transaction } = this.context.getStore() ?? {}
    if (!call) return read()
    return this.context.run({ transaction, call: { ...call, left: call.most } }, read)
  }

  /** The call that the caller belongs to. */
  protected get call() {
    return this.context.getStore()?.call
  }

  /** When the present call began. */
  get begun() {
    return this.call?.begun ?? performance.now()
  }

  /** How many characters the present call has written, which may be more than it was sent. */
  get written() {
    return this.call?.written ?? 0
  }

  /** Call this for rows with long texts. */
  noteWritten(characters: number) {
    const { call } = this
    if (call) call.written += characters
  }

  protected checkConnection() {
    const { call, transaction } = this.context.getStore() ?? {}
    if (call?.connection.closed && !transaction)
      throw new Unavailable('The client has closed the connection')
  }

  /** Counts a row that was read. */
  protected spend(row: object, call = this.call) {
    if (!call) return
    for (const value of Object.values(row)) if (typeof value === 'string') call.left -= value.length
    if (call.left < 0) throw new Refused('impossible', 'This is too much at once')
  }

  /** Adds a row, or writes it in place of the one with the same `key`. */
  put(table: string, row: Readonly<Record<string, Argument>>, ...key: string[]) {
    const names = Object.keys(row)
    const changes = names
      .filter(name => !key.includes(name))
      .map(name => `${name} = excluded.${name}`)
    const conflict = key.length ? `ON CONFLICT(${key}) DO UPDATE SET ${changes}` : ''
    const sql = `INSERT INTO ${table}(${names}) VALUES(${names.map(() => '?')}) ${conflict}`
    return this.run(sql, ...Object.values(row))
  }

  /** Runs all of it or nothing; what it returns is on the disk by then. */
  async write<T>(run: () => Promise<T> | T): Promise<T> {
    if (this.transaction) return run()
    const { call } = this
    let afterCommit: Transaction<Connection>['afterCommit'] = []
    const result = await this.transact(async connection => {
      const transaction: Transaction<Connection> = { connection, afterCommit: [], isOver: false }
      try {
        return await this.context.run({ call, transaction }, async () => run())
      } finally {
        afterCommit = transaction.afterCommit
        transaction.isOver = true
      }
    })
    for (const act of afterCommit) this.runDetached(act)
    return result
  }

  /** The transaction that the caller stands in. */
  protected get transaction(): Transaction<Connection> | undefined {
    const transaction = this.context.getStore()?.transaction
    if (transaction?.isOver) throw new Error('The transaction is over: an await is missing')
    return transaction
  }

  /** The mark of the newest change of somebody's rows. Ask for it before you read the rows. */
  async mark(owner: string): Promise<number> {
    const sql = 'SELECT mark FROM OwnerClock WHERE owner = ?'
    return (await this.first<{ mark: number }>(sql, owner))?.mark ?? 0
  }

  /**
   * The mark for a change of this owner's rows: a time, but always later than the marks before, even if the clock goes
   * back. It locks the owner's clock until the transaction ends, so that no later mark is seen before this change. Ask
   * for it before you read what the change builds on.
   */
  async nextMark(owner: string): Promise<number> {
    // Devices know the marks of learners only. Other clocks, such as "talk 7", are many more.
    if (!owner.includes(' ') && !this.noted.has(owner)) await this.noteStart(owner)
    const sql = `INSERT INTO OwnerClock VALUES(?, ?) ON CONFLICT(owner) DO UPDATE SET mark =
      CASE WHEN OwnerClock.mark < excluded.mark THEN excluded.mark ELSE OwnerClock.mark + 1 END
      RETURNING mark`
    return (await this.first<{ mark: number }>(sql, owner, Date.now()))!.mark
  }

  /** A mark that is later than each one before of both owners. */
  async nextCommonMark(one: string, other: string): Promise<number> {
    const mark = Math.max(await this.nextMark(one), await this.nextMark(other))
    await this.run('UPDATE OwnerClock SET mark = ? WHERE owner IN (?, ?)', mark, one, other)
    return mark
  }

  /** Moves many clocks on that aren't learners', always in the same order. */
  async nextMarks(clocks: readonly string[]) {
    const sql = `INSERT INTO OwnerClock(owner, mark)
      SELECT value, CAST(? AS INTEGER) FROM json_each(?) WHERE true ORDER BY value COLLATE BINARY
      ON CONFLICT(owner) DO UPDATE SET mark =
      CASE WHEN OwnerClock.mark < excluded.mark THEN excluded.mark ELSE OwnerClock.mark + 1 END`
    await this.run(sql, Date.now(), clocks)
  }

  /**
   * Notes where this process goes on. If somebody has seen a later mark before, the database was restored from a
   * backup in between, whatever was written since.
   */
  private async noteStart(owner: string) {
    const locking = `INSERT INTO OwnerClock VALUES(?, 0)
      ON CONFLICT(owner) DO UPDATE SET mark = OwnerClock.mark RETURNING mark`
    const { mark } = (await this.first<{ mark: number }>(locking, owner))!
    const starts = await this.startsOf(owner)
    if (!starts.some(([id]) => id === this.start)) {
      await this.put('ServiceStart', { owner, mark, start: this.start })
      const oldest = starts.at(-keptStarts)?.[1]
      if (oldest !== undefined) {
        await this.run('DELETE FROM ServiceStart WHERE owner = ? AND mark <= ?', owner, oldest)
      }
    }
    this.afterCommit(() => this.noted.add(owner))
  }

  /** The processes that have changed somebody's rows, in their order. */
  async startsOf(owner: string): Promise<Start[]> {
    const sql = 'SELECT start, mark FROM ServiceStart WHERE owner = ? ORDER BY mark'
    const starts = await this.all<{ start: string; mark: number }>(sql, owner)
    return starts.map(({ start, mark }) => [start, mark])
  }

  /** The latest time that this process has given out, or that an earlier one has known. */
  protected latest = 0

  /**
   * For what is deleted after some time. It never goes back, or what is written while the machine's clock is behind
   * would seem old as soon as somebody sets the clock right.
   */
  now(): number {
    this.latest = Math.max(Date.now(), this.latest + 1)
    return this.latest
  }

  async newIds(count: number): Promise<Id[]> {
    const numbers = await this.nextNumbers(count)
    return numbers.map(number => String(firstId + BigInt(number)))
  }

  /** No later number was given out yet. */
  protected abstract lastNumber(): Promise<number>

  /**
   * Whether the service has given out this id, or never will. After a restore from a backup, devices bring back
   * such ids. Each start therefore skips all numbers up to the present time.
   */
  async isGivenOut(id: Id): Promise<boolean> {
    return isServiceId(id) && BigInt(id) - firstId <= BigInt(await this.lastNumber())
  }

  async newId(): Promise<Id> {
    return (await this.newIds(1))[0]!
  }

  /** Sends a text to the subscribers at all processes once the transaction is committed; some 7 KB at most. */
  publish(path: string, text: string) {
    this.afterCommit(() => this.broadcast(path, text).catch(console.error))
  }

  /** Runs something once the transaction is committed, or at once where there is none. */
  afterCommit(act: () => void) {
    const { transaction } = this
    if (transaction) transaction.afterCommit.push(act)
    else this.runDetached(act)
  }

  /** Runs what goes on after the call, without its limits. */
  private runDetached(act: () => void) {
    this.context.run({}, act)
  }

  /** Calls the listener with what is published after this has resolved. What came before is in the tables. */
  async subscribe(path: string, listener: Listener, signal: AbortSignal) {
    if (signal.aborted) return
    const listeners = this.listeners.get(path) ?? new Set()
    this.listeners.set(path, listeners.add(listener))
    signal.addEventListener('abort', () => {
      listeners.delete(listener)
      if (!listeners.size && this.listeners.get(path) === listeners) this.listeners.delete(path)
    })
  }

  protected deliver(path: string, text: string) {
    for (const listener of [...(this.listeners.get(path) ?? [])]) listener(text)
  }
}
