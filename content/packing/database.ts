import Database from 'better-sqlite3'
import type { RecordType } from '../../shared/records/record'
import { createTable, insertRow, toRow } from '../../shared/records/row'

/** Fills a database in memory and returns its file. The same rows always give the same file. */
export function buildDatabase(fill: (database: Database.Database) => void): Buffer {
  const database = new Database(':memory:')
  try {
    database.transaction(() => fill(database))()
    return database.serialize()
  } finally {
    database.close()
  }
}

export function addTable(
  database: Database.Database,
  name: string,
  type: RecordType,
  records: readonly object[],
) {
  database.exec(createTable(name, type))
  const insert = database.prepare(insertRow(name, type))
  const plain = (value: unknown) => (typeof value === 'boolean' ? Number(value) : value)
  for (const each of records) insert.run(...toRow(type, each).map(plain))
}
