import type { Field } from '../src/model/fields'
import { storedFields } from '../src/model/json'
import { type RecordType, simpleName } from '../src/model/record'
import { columnNames, defaultOf, fromRow, toRow, type Value } from '../src/model/row'
import type { Store } from './store'

export type Condition = readonly [sql: string, ...values: Value[]]

/** Times and counts are compared as numbers. */
const affinity = ({ kind, isId }: Field) =>
  kind === 'int' || kind === 'Integer' || (/^long$/i.test(kind) && !isId) ? 'INTEGER' : 'TEXT'

/** The table of one kind of record, each row with the mark of its last change. */
export class Rows<T extends object> {
  readonly table: string
  readonly selection: string
  readonly insertion: string
  private readonly timeAt: number

  constructor(
    private readonly store: Store,
    readonly type: RecordType<T>,
    /** The fields that tell one row from all others. */
    key = 'userId, id',
    /** The fields by which rows are looked for. */
    index = 'userId, mark',
  ) {
    this.table = simpleName(type)
    const names = columnNames(type)
    this.timeAt = names.indexOf('lastUpdate')
    this.createTable(key, index)
    this.selection = `SELECT ${names} FROM ${this.table} WHERE `
    const changes = [...names, 'mark'].map(name => `${name} = excluded.${name}`)
    this.insertion = `INSERT INTO ${this.table}(${names},mark)
      VALUES(${names.map(() => '?')},?)
      ON CONFLICT(${key}) DO UPDATE SET ${changes}
      WHERE excluded.lastUpdate > lastUpdate`
  }

  private createTable(key: string, index: string) {
    const definitions = storedFields(this.type).map(({ name, field }) => [name, affinity(field)])
    const columns = definitions.map(definition => definition.join(' '))
    const { store, table } = this
    store.define(`
      CREATE TABLE IF NOT EXISTS ${table}(${columns}, mark INTEGER NOT NULL, PRIMARY KEY(${key}));
    `)
    const existing = store.all<{ name: string }>(`SELECT name FROM pragma_table_info('${table}')`)
    for (const { name, field } of storedFields(this.type)) {
      if (existing.some(column => column.name === name)) continue
      store.define(`ALTER TABLE ${table} ADD COLUMN ${name} ${affinity(field)}${defaultOf(field)}`)
    }
    store.define(`CREATE INDEX IF NOT EXISTS ${table}Index ON ${table}(${index})`)
  }

  select(...[sql, ...values]: Condition): T[] {
    const rows = this.store
      .prepare(this.selection + sql)
      .raw()
      .all(...values) as Value[][]
    return rows.map(row => fromRow(this.type, row))
  }

  /** Writes the records that are newer than the rows which are here. */
  save(records: readonly T[], mark: number) {
    const statement = this.store.prepare(this.insertion)
    for (const record of records) {
      const row = toRow(this.type, record)
      // A device's clock may be wrong; a time to come would keep out all later changes.
      const time = Number(row[this.timeAt] ?? -1)
      row[this.timeAt] = time > 0 ? Math.min(time, mark) : mark
      row.push(mark)
      statement.run(...row)
    }
  }
}

/** A condition that a column holds one of some values. */
export const among = (column: string, values: readonly (string | undefined)[]) =>
  [`${column} IN (SELECT value FROM json_each(?))`, JSON.stringify(values)] as const
