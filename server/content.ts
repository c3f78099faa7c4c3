import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { Card } from '../src/model/records'
import type { Id } from '../src/model/records/fields'
import { type RecordType, simpleName } from '../src/model/records/record'
import { fromRow, selectRows, type Value } from '../src/model/records/row'
import { toBound } from './sqlite-store'
import type { Argument } from './store'

/** The edition's topics and cards, read from the database that comes with the app. */
export class Content {
  private readonly database: Database.Database | undefined
  private readonly statements = new Map<string, Database.Statement>()
  private cardIds?: Set<Id | undefined>

  /** Without a built app there is no content. Each edition has a name of its own for the file. */
  constructor(appFolder: string) {
    const folder = join(appFolder, 'content')
    const file = existsSync(folder) && readdirSync(folder).find(name => name.endsWith('.sqlite'))
    if (!file) return
    this.database = new Database(readFileSync(join(folder, file)))
    this.database.exec('CREATE INDEX CardParent ON Card(parentId)')
  }

  hasCard(id: Id): boolean {
    this.cardIds ??= new Set(this.select(Card, 'true').map(card => card.id))
    return this.cardIds.has(id)
  }

  /** Editions without such records have no table for them. */
  has(type: RecordType): boolean {
    const sql = "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?"
    return this.database?.prepare(sql).get(simpleName(type)) !== undefined
  }

  select<T extends object>(type: RecordType<T>, condition: string, ...values: Argument[]): T[] {
    if (!this.database) return []
    const sql = `${selectRows(simpleName(type), type)} WHERE ${condition}`
    const statement = this.statements.get(sql) ?? this.database.prepare(sql).raw()
    this.statements.set(sql, statement)
    const rows = statement.all(...values.map(toBound)) as Value[][]
    return rows.map(row => fromRow(type, row))
  }

  close() {
    this.database?.close()
  }
}
