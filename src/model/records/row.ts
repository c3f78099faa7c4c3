import type { Field } from './fields'
import { decode, encode, parseJson, restore, storedFields, storedValue, zero } from './json'
import type { RecordType } from './record'

export type Value = string | number | null

/** The field that names a record in its table. */
export const keyColumn = (type: RecordType) => type.options.key ?? 'id'

function columnType({ column, kind }: Field) {
  if (column) return column
  if (kind === 'double') return 'real'
  return kind === 'int' || kind === 'Integer' || kind === 'boolean' ? 'integer' : 'text'
}

/** Name and SQL type of every column, and its field. Those that hold a record's values come first, in their order. */
function columns(type: RecordType): [string, string, Field?][] {
  return [
    ...storedFields(type).map(({ name, field }): [string, string, Field] => [
      name,
      columnType(field),
      field,
    ]),
    ...Object.entries(type.options.spareColumns ?? {}),
  ]
}

export const columnNames = (type: RecordType) => storedFields(type).map(({ name }) => name)

export function createTable(table: string, type: RecordType) {
  const definitions = columns(type).map(
    ([name, sqlType]) =>
      `${name} ${sqlType}${name === keyColumn(type) ? ' PRIMARY KEY NOT NULL UNIQUE' : ''}`,
  )
  return `CREATE TABLE IF NOT EXISTS ${table}(${definitions.join(',')})`
}

/** What a new column says in the rows that were there before it: the same as in a new record. */
export function defaultOf(field: Field) {
  const value = toColumn(field, field.initial())
  if (value === null) return ''
  return ` DEFAULT ${typeof value === 'number' ? value : `'${value.replaceAll("'", "''")}'`}`
}

/** The statements that give an older table the columns which it lacks. */
export function addColumns(table: string, type: RecordType, existing: readonly string[]) {
  const known = new Set(existing.map(name => name.toLowerCase()))
  return columns(type)
    .filter(([name]) => !known.has(name.toLowerCase()))
    .map(([name, sqlType, field]) => {
      const value = field ? defaultOf(field) : ''
      return `ALTER TABLE ${table} ADD COLUMN ${name} ${sqlType}${value}`
    })
}

/** The statement that writes one row, unless a condition on other rows holds at that moment. */
export function insertRow(table: string, type: RecordType, unless?: string) {
  const names = columnNames(type)
  const places = names.map(() => '?')
  const row = unless ? `SELECT ${places} WHERE NOT (${unless})` : `VALUES(${places})`
  return `INSERT OR REPLACE INTO ${table}(${names}) ${row}`
}

export const selectRows = (table: string, type: RecordType) =>
  `SELECT ${columnNames(type)} FROM ${table}`

/** The values that `insertRow` binds, before those of its condition. */
export const toRow = (type: RecordType, record: object): Value[] =>
  storedFields(type).map(stored => toColumn(stored.field, storedValue(stored, record)))

/** A record from the values that `selectRows` gives, which begin at `start`. */
export const fromRow = <T extends object>(
  type: RecordType<T>,
  values: readonly Value[],
  start = 0,
): T => restore(type, ({ field }, index) => fromColumn(field, values[start + index] ?? null))

function toColumn(field: Field, value: unknown): Value {
  if (value === undefined) return null
  if (field.kind === 'list') return JSON.stringify(encode(field, value))
  return encode(field, value) as Value
}

function fromColumn(field: Field, value: Value): unknown {
  if (field.kind === 'text') return value === null ? zero(field) : String(value)
  if (value === null || value === '') return zero(field)
  return decode(field, field.kind === 'list' ? parseJson(String(value)) : value)
}
