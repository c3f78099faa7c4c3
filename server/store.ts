import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'
import type { Id } from '../src/model/fields'
import type { Value } from '../src/model/row'

/** What is wrong with the disk or the file, if that is why something failed. */
export function fileProblem(error: unknown) {
  const isFileProblem =
    error instanceof Database.SqliteError &&
    /^SQLITE_(FULL|IOERR|CORRUPT|NOTADB|CANTOPEN|READONLY)/.test(error.code)
  return isFileProblem ? `The data file can't be used: ${error.message}` : undefined
}

type Bound = Value | Buffer

/** Ids lie above every time in milliseconds, by which the app knows what was made on a device, and below those of the content. */
const firstId = 2n ** 51n

/** The file with everything that learners have here. */
export class Store {
  private readonly database: Database.Database
  private readonly statements = new Map<string, Database.Statement<Bound[]>>()
  private readonly transaction: Database.Transaction<(run: () => unknown) => unknown>

  constructor(file: string) {
    if (file !== ':memory:') mkdirSync(dirname(file), { recursive: true })
    this.database = new Database(file)
    this.database.pragma('journal_mode = WAL')
    // What was confirmed is on the disk, so that not even a power cut takes it back.
    this.database.pragma('synchronous = FULL')
    this.transaction = this.database.transaction(run => run())
    this.database.exec(`
      CREATE TABLE IF NOT EXISTS Clock(mark INTEGER NOT NULL);
      INSERT INTO Clock SELECT 0 WHERE NOT EXISTS (SELECT 1 FROM Clock);
    `)
  }

  /** Runs all of it or nothing; what it returns is on the disk by then. */
  write<T>(run: () => T): T {
    return this.transaction.immediate(run) as T
  }

  define(sql: string) {
    this.database.exec(sql)
  }

  prepare(sql: string): Database.Statement<Bound[]> {
    let statement = this.statements.get(sql)
    if (!statement) {
      statement = this.database.prepare<Bound[]>(sql)
      this.statements.set(sql, statement)
    }
    return statement
  }

  run(sql: string, ...values: Bound[]) {
    return this.prepare(sql).run(...values).changes
  }

  first<T>(sql: string, ...values: Bound[]) {
    return this.prepare(sql).get(...values) as T | undefined
  }

  all<T>(sql: string, ...values: Bound[]) {
    return this.prepare(sql).all(...values) as T[]
  }

  /** The mark of the newest change. */
  mark(): number {
    return this.first<{ mark: number }>('SELECT mark FROM Clock')!.mark
  }

  /** A time that is later than each one before, whatever the machine's clock does. */
  nextMark(): number {
    const sql = 'UPDATE Clock SET mark = max(mark + 1, ?) RETURNING mark'
    return this.first<{ mark: number }>(sql, Date.now())!.mark
  }

  newId(): Id {
    return String(firstId + BigInt(this.nextMark()))
  }

  close() {
    this.database.close()
  }
}
