import { Status } from '../../shared/records/codes'
import { keyOf, type RecordType } from '../../shared/records/record'
import {
  fromRow,
  insertRow,
  keyColumn,
  selectRows,
  toRow,
  type Value,
} from '../../shared/records/row'
import type { Change, Connection } from './connection'
import { type DatabaseName, databasePlans } from './databases'

/** A value for a `?` in a condition, or a list for `among`. */
export type Argument = Value | undefined | readonly (string | number)[]

/** A condition that matches a column against a list of values. */
export const among = (column: string) => `${column} IN (SELECT value FROM json_each(?))`

export class Database {
  private readonly stores = new Map<RecordType, Store<object>>()

  constructor(
    private readonly connection: Connection,
    private readonly name: DatabaseName,
  ) {}

  /** Returns the store for a type of record. */
  store<T extends object>(type: RecordType<T>): Store<T> {
    let store = this.stores.get(type)
    if (!store) {
      const tables: [string, RecordType][] = Object.entries(databasePlans[this.name].tables)
      const table = tables.find(([, stored]) => stored === type)?.[0]
      if (!table) throw new Error(`The database ${this.name} has no table for ${type.name}`)
      store = new Store(this, table, type)
      this.stores.set(type, store)
    }
    return store as unknown as Store<T>
  }

  /** Makes the changes of several stores in one transaction: `write(boxes.saving(a), counts.saving(b))`. */
  async write(...changes: Change[][]): Promise<void> {
    const all = changes.flat()
    if (all.length) await this.logged(this.connection.write(this.name, all))
  }

  /** Runs any SELECT statement, such as a join, and returns the rows as plain objects. */
  async query(sql: string, args: readonly Argument[] = []): Promise<Record<string, Value>[]> {
    const { columns, values } = await this.read(sql, args)
    const rows: Record<string, Value>[] = []
    for (let start = 0; start < values.length; start += columns.length) {
      rows.push(Object.fromEntries(columns.map((name, index) => [name, values[start + index]!])))
    }
    return rows
  }

  read(sql: string, args: readonly Argument[]) {
    return this.logged(this.connection.read(this.name, sql, args.map(toValue)))
  }

  private async logged<T>(result: Promise<T>): Promise<T> {
    try {
      return await result
    } catch (error) {
      console.error(`Database ${this.name}: ${error}`)
      throw error
    }
  }
}

export class Store<T extends object> {
  constructor(
    private readonly database: Database,
    private readonly table: string,
    private readonly type: RecordType<T>,
  ) {}

  async load(where = 'true', args: readonly Argument[] = []): Promise<T[]> {
    const sql = `${selectRows(this.table, this.type)} WHERE ${where}`
    const { columns, values } = await this.database.read(sql, args)
    const records: T[] = []
    for (let start = 0; start < values.length; start += columns.length) {
      records.push(fromRow(this.type, values.slice(start, start + columns.length)))
    }
    return records
  }

  /** The latest `lastUpdate` among the records, or -1 if there are none. */
  async newest(where = 'true', args: readonly Argument[] = []): Promise<number> {
    const time = 'max(CAST(lastUpdate AS INTEGER))'
    const sql = `SELECT ${time} FROM ${this.table} WHERE ${where}`
    const { values } = await this.database.read(sql, args)
    return Number(values[0] ?? -1)
  }

  /** Saves all records in one transaction. Those with a status of -1 are deleted. */
  save(records: readonly T[]): Promise<void> {
    return this.database.write(this.saving(records))
  }

  remove(where: string, args: readonly Argument[] = []): Promise<void> {
    return this.database.write(this.removing(where, args))
  }

  saving(records: readonly T[]): Change[] {
    const { deleted, kept } = this.split(records)
    const keys = deleted.map(record => keyOf(this.type, record) ?? '')
    const values = kept.flatMap(record => toRow(this.type, record))
    return [
      ...(keys.length ? this.removing(among(keyColumn(this.type)), [keys]) : []),
      ...(values.length ? [{ sql: insertRow(this.table, this.type), values }] : []),
    ]
  }

  /** The same changes, except for records for which the condition holds. */
  savingUnless(
    condition: string,
    records: readonly T[],
    argumentsOf: (record: T) => readonly Value[],
  ): Change[] {
    const { deleted, kept } = this.split(records)
    const keys = deleted.flatMap(record => [keyOf(this.type, record) ?? '', ...argumentsOf(record)])
    const values = kept.flatMap(record => [...toRow(this.type, record), ...argumentsOf(record)])
    const deletion = `DELETE FROM ${this.table} WHERE ${keyColumn(this.type)} = ? AND NOT (${condition})`
    return [
      ...(keys.length ? [{ sql: deletion, values: keys }] : []),
      ...(values.length ? [{ sql: insertRow(this.table, this.type, condition), values }] : []),
    ]
  }

  removing(where: string, args: readonly Argument[] = []): Change[] {
    return [{ sql: `DELETE FROM ${this.table} WHERE ${where}`, values: args.map(toValue) }]
  }

  private split(records: readonly T[]) {
    const deleted: T[] = []
    const kept: T[] = []
    for (const record of records) (isDeleted(this.type, record) ? deleted : kept).push(record)
    return { deleted, kept }
  }
}

/** Only types with a status field can be deleted this way. Their deleted records have no row that anybody could read. */
const isDeleted = (type: RecordType, record: object) =>
  type.options.status === undefined && (record as { status?: number }).status === Status.deleted

function toValue(argument: Argument): Value {
  return typeof argument === 'object' && argument !== null
    ? JSON.stringify(argument)
    : (argument ?? null)
}

export class Databases {
  readonly learner: Database
  readonly content: Database
  readonly account: Database
  readonly vocabulary: Database
  readonly dictionary: Database

  constructor(private readonly connection: Connection) {
    this.learner = new Database(connection, 'learner')
    this.content = new Database(connection, 'content')
    this.account = new Database(connection, 'account')
    this.vocabulary = new Database(connection, 'vocabulary')
    this.dictionary = new Database(connection, 'dictionary')
  }

  /** Runs work that reads rows in order to change them, while no other window of the app changes any. */
  async runExclusive<T>(work: () => Promise<T>): Promise<T> {
    const keep = (isKept: boolean) => this.connection.keep(isKept).catch(console.warn)
    void keep(true)
    try {
      return await work()
    } finally {
      void keep(false)
    }
  }
}
