import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { type RecordType, simpleName } from '../src/model/records/record'
import { fromRow, selectRows, type Value } from '../src/model/records/row'
import { databasePlans } from '../src/storage/databases'
import type { Manifest } from '../src/storage/packed'
import { toBound } from './sqlite-store'
import type { Argument } from './store'

/** The edition's topics and cards, read from the database that comes with the app. */
export class Content {
  private readonly database: Database.Database | undefined
  private readonly statements = new Map<string, Database.Statement>()

  /** Without a built app there is no content. The list tells what its edition calls the file. */
  constructor(appFolder: string) {
    const folder = join(appFolder, 'content')
    const list = join(folder, 'manifest.json')
    if (!existsSync(list)) return
    const { databases }: Manifest = JSON.parse(readFileSync(list, 'utf8'))
    const { file } = databases.find(({ file }) => file !== databasePlans.vocabulary.file)!
    this.database = new Database(readFileSync(join(folder, file)))
    this.database.exec('CREATE INDEX CardParent ON Card(parentId)')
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
