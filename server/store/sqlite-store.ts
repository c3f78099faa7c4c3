import { closeSync, mkdirSync, openSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'
import type { Value } from '../../shared/records/row'
import { longestBlockMs, yieldToOthers } from '../basics/event-loop'
import { makePrivate } from '../basics/private'
import { type Argument, Store } from './store'

/** A plain message if the disk or the file caused the error. */
export function fileProblem(error: unknown) {
  const isFileProblem =
    error instanceof Database.SqliteError &&
    /^SQLITE_(FULL|IOERR|CORRUPT|NOTADB|CANTOPEN|READONLY)/.test(error.code)
  return isFileProblem ? `The data file can't be used: ${error.message}` : undefined
}

/** Whether another process is writing to the file, and doesn't end soon. */
export const isInUse = (error: unknown) =>
  error instanceof Database.SqliteError && error.code.startsWith('SQLITE_BUSY')

type Bound = Value | Buffer

export const toBound = (value: Argument): Bound =>
  Array.isArray(value) ? JSON.stringify(value) : ((value ?? null) as Bound)

class Connection {
  readonly database: Database.Database
  private readonly statements = new Map<string, Database.Statement<Bound[]>>()

  constructor(file: string, options?: Database.Options) {
    this.database = new Database(file, options)
  }

  prepare(sql: string) {
    let statement = this.statements.get(sql)
    if (!statement) {
      // With a plain `LIMIT ?`, SQLite would plan the statement anew each time that it runs, which can take longer than
      // reading the rows.
      statement = this.database.prepare<Bound[]>(sql.replaceAll('LIMIT ?', 'LIMIT +?'))
      this.statements.set(sql, statement)
    }
    return statement
  }
}

/** SQLite gives the files beside it the same permissions. */
function preparePrivately(file: string) {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  closeSync(openSync(file, 'a', 0o600))
  for (const ending of ['', '-wal', '-shm']) makePrivate(file + ending)
}

/** Connections that are kept for the next long lists. */
const mostIdle = 10

/** A transaction that others are still ahead of. */
interface WaitingTransaction {
  readonly run: (connection: Connection) => Promise<unknown>
  readonly resolve: (result: unknown) => void
  readonly reject: (error: unknown) => void
}

/** One file, and one process that writes to it. */
export class SqliteStore extends Store<Connection> {
  readonly mostWriting = 1
  private readonly writer: Connection
  /** Doesn't see unfinished transactions. */
  private readonly reader: Connection
  /** For long lists. While one is read, its connection doesn't see what is written meanwhile. */
  private readonly listers: Connection[] = []
  private yieldedAt = 0
  private lastWrite: Promise<unknown> = Promise.resolve()
  private readonly waiting: WaitingTransaction[] = []
  private isWriting = false

  constructor(private readonly file: string) {
    super()
    if (file !== ':memory:') preparePrivately(file)
    this.writer = new Connection(file)
    this.writer.database.pragma('journal_mode = WAL')
    // Confirmed changes survive a power cut.
    this.writer.database.pragma('synchronous = FULL')
    this.reader = file === ':memory:' ? this.writer : new Connection(file, { readonly: true })
  }

  async all<T>(sql: string, ...values: Argument[]) {
    if (this.shouldYield) await this.pause()
    if (this.isShared) await this.othersFinished()
    const rows: T[] = []
    for (const row of this.statement(sql)
      .raw(false)
      .iterate(...values.map(toBound))) {
      this.spend(row as object)
      rows.push(row as T)
    }
    return rows
  }

  async lists(sql: string, ...values: Argument[]) {
    if (this.shouldYield) await this.pause()
    if (this.isShared) await this.othersFinished()
    const bound = values.map(toBound)
    const rows = this.readAtOnce(sql, bound)
    return rows ?? this.readInSteps(sql, bound)
  }

  /**
   * Reads a list without a pause, which is quicker. Returns nothing once others have to wait for it too long.
   * Within a transaction there is no other way, since its connection can do nothing else meanwhile.
   */
  private readAtOnce(sql: string, bound: Bound[]) {
    const mustEnd = this.transaction || this.reader === this.writer
    const start = performance.now()
    const rows: Value[][] = []
    for (const row of this.statement(sql)
      .raw(true)
      .iterate(...bound)) {
      if (mustEnd) this.spend(row as Value[])
      else if (performance.now() - start > longestBlockMs) return undefined
      rows.push(row as Value[])
    }
    if (!mustEnd) for (const row of rows) this.spend(row)
    return rows
  }

  private async readInSteps(sql: string, bound: Bound[]) {
    const lister = this.listers.pop() ?? new Connection(this.file, { readonly: true })
    const rows: Value[][] = []
    try {
      for (const row of lister
        .prepare(sql)
        .raw(true)
        .iterate(...bound)) {
        this.spend(row as Value[])
        rows.push(row as Value[])
        if (this.shouldYield) await this.pause()
      }
    } finally {
      if (this.listers.length < mostIdle) this.listers.push(lister)
      else lister.database.close()
    }
    return rows
  }

  async run(sql: string, ...values: Argument[]): Promise<number> {
    if (!this.transaction) return this.write(() => this.run(sql, ...values))
    if (this.shouldYield) await this.pause()
    return this.statement(sql).run(...values.map(toBound)).changes
  }

  async runAll(sql: string, rows: readonly (readonly Argument[])[]): Promise<void> {
    if (!this.transaction) return this.write(() => this.runAll(sql, rows))
    const statement = this.statement(sql)
    for (const row of rows) {
      if (this.shouldYield) await this.pause()
      statement.run(...row.map(toBound))
    }
  }

  async define(sql: string) {
    this.writer.database.exec(sql)
  }

  setUp(run: () => Promise<void>) {
    return this.write(async () => {
      await run()
      // After a restore from a backup, devices still have records with later ids.
      this.latest = await this.nextMark('ids')
    })
  }

  async columnsOf(table: string) {
    const sql = 'SELECT name FROM pragma_table_info(?)'
    return (await this.all<{ name: string }>(sql, table)).map(({ name }) => name)
  }

  async hasIndex(name: string) {
    const sql = "SELECT 1 FROM sqlite_master WHERE type = 'index' AND name = ?"
    return (await this.first(sql, name)) !== undefined
  }

  async close() {
    await this.lastWrite
    for (const { database } of this.listers) database.close()
    if (this.reader !== this.writer) this.reader.database.close()
    this.writer.database.close()
  }

  /** One transaction after the other, since an `await` in one lets others begin. */
  protected transact<T>(run: (connection: Connection) => Promise<T>): Promise<T> {
    const written = new Promise<T>((resolve, reject) => {
      this.waiting.push({ run, resolve: resolve as (result: unknown) => void, reject })
    })
    if (!this.isWriting) this.lastWrite = this.commitAll()
    return written
  }

  private async commitAll() {
    this.isWriting = true
    while (this.waiting.length) {
      // A commit keeps the process busy; requests that came meanwhile join the next one.
      await new Promise(setImmediate)
      // On a broken disk, even undoing may fail. The next transactions still run, and get an answer.
      await this.commitWaiting().catch(console.error)
    }
    this.isWriting = false
  }

  /**
   * Writes waiting transactions to the disk together, since each commit has to wait for it. None is
   * confirmed before, and one that fails undoes only its own changes.
   */
  private async commitWaiting() {
    const { waiting, writer } = this
    const run = (sql: string) => writer.prepare(sql).run()
    const done: (() => void)[] = []
    const begun: WaitingTransaction[] = []
    const start = performance.now()
    try {
      run('BEGIN IMMEDIATE')
      do {
        const next = waiting.shift()!
        begun.push(next)
        run('SAVEPOINT one')
        try {
          const result = await next.run(writer)
          done.push(() => next.resolve(result))
        } catch (error) {
          // After some errors, such as a full disk, SQLite has undone everything.
          if (!writer.database.inTransaction) throw error
          run('ROLLBACK TO one')
          done.push(() => next.reject(error))
        }
        run('RELEASE one')
      } while (waiting.length && performance.now() - start < longestBlockMs)
      run('COMMIT')
      for (const settle of done) settle()
    } catch (error) {
      for (const { reject } of begun.length ? begun : waiting.splice(0)) reject(error)
      if (writer.database.inTransaction) run('ROLLBACK')
    }
  }

  protected nextNumbers(count: number) {
    return this.write(async () => {
      const first = await this.nextMark('ids')
      await this.run("UPDATE OwnerClock SET mark = ? WHERE owner = 'ids'", first + count)
      return Array.from({ length: count }, (_, index) => first + index)
    })
  }

  protected lastNumber() {
    return this.mark('ids')
  }

  protected async broadcast(path: string, text: string) {
    this.deliver(path, text)
  }

  private get isShared() {
    return this.reader === this.writer && !this.transaction
  }

  /**
   * A database in memory has a single connection, which sees unfinished transactions. Readers wait for
   * them, or they could miss changes whose mark they have already got.
   */
  private async othersFinished() {
    let last: unknown
    while (last !== this.lastWrite) {
      last = this.lastWrite
      await last
    }
  }

  private get shouldYield() {
    return performance.now() - this.yieldedAt > longestBlockMs
  }

  /** Yields between the statements of a call. */
  private async pause() {
    await yieldToOthers(this.begun)
    this.yieldedAt = performance.now()
    this.checkConnection()
  }

  /**
   * Outside of a transaction, the writer is the quickest reader: the others have to read again from the file
   * what has changed.
   */
  private get connection() {
    const { reader, transaction, writer } = this
    return transaction?.connection ?? (writer.database.inTransaction ? reader : writer)
  }

  private statement(sql: string) {
    return this.connection.prepare(sql)
  }
}
