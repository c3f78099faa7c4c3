import type { Field } from './fields'
import {
  encode,
  jsonReader,
  parseJson,
  type Read,
  restorer,
  storedFields,
  storedValue,
  zero,
} from './json'
import type { RecordType } from './record'

export type Value = string | number | null

/** The name of the table's primary key. */
export const keyColumn = (type: RecordType) => type.options.key ?? 'id'

function columnType({ column, kind }: Field) {
  if (column) return column
  if (kind === 'double') return 'real'
  return kind === 'int' || kind === 'Integer' || kind === 'boolean' ? 'integer' : 'text'
}

/** The name, SQL type and field of every column. The record's own fields come first, in order. */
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

/** The SQL default for a new column, so that existing rows get the same value as new records. */
export function defaultOf(field: Field) {
  const value = toColumn(field, field.initial())
  if (value === null) return ''
  return ` DEFAULT ${typeof value === 'number' ? value : `'${value.replaceAll("'", "''")}'`}`
}

/** The SQL statements that add missing columns to an existing table. */
export function addColumns(table: string, type: RecordType, existing: readonly string[]) {
  const known = new Set(existing.map(name => name.toLowerCase()))
  return columns(type)
    .filter(([name]) => !known.has(name.toLowerCase()))
    .map(([name, sqlType, field]) => {
      const value = field ? defaultOf(field) : ''
      return `ALTER TABLE ${table} ADD COLUMN ${name} ${sqlType}${value}`
    })
}

/** The SQL statement that writes a row. With `unless`, only if that condition is false. */
export function insertRow(table: string, type: RecordType, unless?: string) {
  const names = columnNames(type)
  const places = names.map(() => '?')
  const row = unless ? `SELECT ${places} WHERE NOT (${unless})` : `VALUES(${places})`
  return `INSERT OR REPLACE INTO ${table}(${names}) ${row}`
}

export const selectRows = (table: string, type: RecordType) =>
  `SELECT ${columnNames(type)} FROM ${table}`

/** The values for `insertRow`, without those of its condition. */
export const toRow = (type: RecordType, record: object): Value[] =>
  storedFields(type).map(stored => toColumn(stored.field, storedValue(stored, record)))

/** Creates a record from one row of `selectRows`. */
export const fromRow = <T extends object>(type: RecordType<T>, row: readonly Value[]): T =>
  restoreRow(type, row)

function toColumn(field: Field, value: unknown): Value {
  if (value === undefined) return null
  if (field.kind === 'list') return JSON.stringify(encode(field, value))
  // Not all databases accept booleans as values.
  if (field.kind === 'boolean') return Number(value)
  return encode(field, value) as Value
}

function columnReader(field: Field): Read {
  if (field.kind === 'text') return value => (value === null ? zero(field) : String(value))
  const read = jsonReader(field)
  const isList = field.kind === 'list'
  return value => {
    if (value === null || value === '') return zero(field)
    return read(isList ? parseJson(String(value)) : value)
  }
}

const restoreRow = restorer(columnReader, (_name, index) => index)
