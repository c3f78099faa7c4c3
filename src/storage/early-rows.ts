import type { RecordType } from '../../shared/records/record'
import { keyColumn, type Value } from '../../shared/records/row'
import type { Change, Rows } from './connection'

type Row = Readonly<Record<string, Value>>
type Test = (row: Row) => boolean

/**
 * The rows of a database that isn't open yet. This understands only the simple statements that save,
 * delete and look up records; all others have to wait for SQLite, whose 360 KB would delay the first question.
 */
export class EarlyRows {
  /** The written tables. A table is undefined after a statement that wasn't understood. */
  private readonly tables = new Map<string, readonly Row[] | undefined>()

  constructor(private readonly types: Readonly<Record<string, RecordType>>) {}

  write({ sql, values }: Change) {
    const table = /\b(?:INTO|FROM|UPDATE(?: OR \w+)?) (\w+)/.exec(sql)?.[1] ?? ''
    const rows = this.tables.has(table) ? this.tables.get(table) : []
    const type = this.types[table]
    this.tables.set(table, rows && type && after(rows, keyColumn(type), sql, values))
  }

  /** Returns nothing if only SQLite can answer. */
  read(sql: string, args: readonly Value[]): Rows | undefined {
    const written = [...this.tables.keys()].filter(table => new RegExp(`\\b${table}\\b`).test(sql))
    if (!written.length) return { columns: [], values: [] }
    const [, list, table = '', where = '', order] =
      /^SELECT ([\w, ]+) FROM (\w+) WHERE (.+?)(?: ORDER BY (\w+))?$/s.exec(sql) ?? []
    const rows = this.tables.get(table)
    const test = testOf(where, args)
    if (!list || !rows || !test) return undefined
    const found = rows.filter(test)
    if (order) found.sort((a, b) => (a[order]! < b[order]! ? -1 : 1))
    const columns = list.split(/, ?/)
    return { columns, values: found.flatMap(row => columns.map(column => row[column] ?? null)) }
  }
}

/** The rows after a statement, or nothing if only SQLite knows them. */
function after(rows: readonly Row[], key: string, sql: string, values: readonly Value[]) {
  const [, where] = /^DELETE FROM \w+ WHERE (.+)$/s.exec(sql) ?? []
  const isGone = where && testOf(where, values)
  if (isGone) return rows.filter(row => !isGone(row))
  const [, list] = /^INSERT OR REPLACE INTO \w+\(([\w,]+)\) VALUES\([?,]+\)$/.exec(sql) ?? []
  if (!list) return undefined
  const columns = list.split(',')
  const known = new Map(rows.map(row => [row[key], row]))
  for (let start = 0; start < values.length; start += columns.length) {
    const row = Object.fromEntries(columns.map((name, index) => [name, values[start + index]!]))
    known.delete(row[key])
    known.set(row[key], row)
  }
  return [...known.values()]
}

/** Reads a condition in which all parts must hold, such as `userId = ? AND (boxNum = 1 AND id = ?)`. */
function testOf(where: string, args: readonly Value[]): Test | undefined {
  const left = [...args]
  const tests: Test[] = []
  for (const part of where.split(' AND ')) {
    const [, column, number, isList, isPattern] =
      /^\(?(\w+) (?:= (?:\?|(-?\d+))|(IN) \(SELECT value FROM json_each\(\?\)\)|(LIKE) \?)\)?$/.exec(
        part,
      ) ?? []
    if (column && isPattern) {
      const pattern = likePattern(String(left.shift()))
      tests.push(row => row[column] != null && pattern.test(String(row[column])))
    } else if (column) {
      const argument = number ?? left.shift() ?? null
      const wanted = new Set(isList ? JSON.parse(String(argument)).map(String) : [String(argument)])
      tests.push(row => row[column] != null && argument !== null && wanted.has(String(row[column])))
    } else if (!/^\(?true\)?$/.test(part)) return undefined
  }
  return row => tests.every(test => test(row))
}

/** In SQL, `%` stands for any characters, and `_` for one. */
const likePattern = (text: string) =>
  new RegExp(
    `^${text
      .replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
      .replaceAll('%', '.*')
      .replaceAll('_', '.')}$`,
    'is',
  )
