import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import { packedPlans } from '../../shared/packed/databases'
import { Card, Topic } from '../../shared/records'
import { Status } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { type RecordType, simpleName } from '../../shared/records/record'
import { addColumns, fromRow, selectRows, type Value } from '../../shared/records/row'
import { wordsOf } from '../store/search-index'
import { toBound } from '../store/sqlite-store'
import type { Argument } from '../store/store'

/** Each edition has a name of its own for the file. */
function fileIn(appFolder: string) {
  const folder = join(appFolder, 'content')
  const name = existsSync(folder) && readdirSync(folder).find(name => name.endsWith('.sqlite'))
  return name ? join(folder, name) : undefined
}

/** How often the service looks whether the app was built again. */
const checkIntervalMs = 10_000

/** Returns the content of the present app, which an update replaces while the service runs. */
export function followContent(appFolder: string): () => Content {
  let content = new Content(appFolder)
  let [version, checkedAt] = [versionIn(appFolder), Date.now()]
  return () => {
    if (Math.abs(Date.now() - checkedAt) < checkIntervalMs) return content
    checkedAt = Date.now()
    const present = versionIn(appFolder)
    // There is none for a moment while the folder is replaced. Whoever still reads the earlier content goes on.
    if (present && present !== version) [content, version] = [new Content(appFolder), present]
    return content
  }
}

function versionIn(appFolder: string) {
  try {
    const file = fileIn(appFolder)
    return file && `${file} ${statSync(file).mtimeMs}`
  } catch {
    return undefined
  }
}

/** The vocabulary has a database of its own. */
function wordIdsIn(file: string) {
  if (!existsSync(file)) return []
  const database = new Database(file, { readonly: true })
  try {
    return database.prepare('SELECT CAST(mediaId AS TEXT) FROM Picture').pluck().all() as Id[]
  } finally {
    database.close()
  }
}

/** The edition's topics and cards, read from the database that comes with the app. */
export class Content {
  private readonly database: Database.Database | undefined
  private readonly statements = new Map<string, Database.Statement>()
  private readonly wordIds: readonly Id[] = []
  private cardIds?: Set<Id | undefined>
  private exam?: {
    readonly topic: Topic
    readonly questionIds: readonly Id[]
    readonly isHeard: boolean
  }[]
  private sets?: { readonly set: Topic; readonly words: string[] }[]

  /** Without a built app there is no content. */
  constructor(appFolder: string) {
    const file = fileIn(appFolder)
    if (!file) return
    this.database = new Database(readFileSync(file))
    this.database.exec('CREATE INDEX CardParent ON Card(parentId)')
    this.wordIds = wordIdsIn(join(dirname(file), packedPlans.vocabulary.file))
    // An update restarts the service before it builds the app, whose tables may lack the latest columns until then.
    for (const type of Object.values(packedPlans.content.tables)) {
      if (!this.has(type)) continue
      const table = simpleName(type)
      const existing = this.database.prepare(`SELECT name FROM pragma_table_info('${table}')`)
      const additions = addColumns(table, type, existing.pluck().all() as string[])
      for (const sql of additions) this.database.exec(sql)
    }
  }

  /** Whether this is a card of the content or a word of the vocabulary. */
  hasCard(id: Id): boolean {
    this.cardIds ??= new Set([...this.select(Card, 'true').map(card => card.id), ...this.wordIds])
    return this.cardIds.has(id)
  }

  /** The topics that learners can import, with the words to find them by. Passages with questions of their own are none. */
  cardSets() {
    if (this.sets) return this.sets
    const all = new Map(
      this.select(Topic, `status = ${Status.published}`).map(topic => [topic.id, topic]),
    )
    const withPassages = new Set(this.select(Card, 'hasChild = 1').map(({ parentId }) => parentId))
    this.sets = [...all.values()]
      .filter(({ id, totalCardNum }) => totalCardNum > 0 && !withPassages.has(id!))
      .map(set => {
        const folder = all.get(set.parentId)?.name ?? ''
        return { set, words: wordsOf([set.name, set.description, folder].join(' ')) }
      })
    return this.sets
  }

  /** The tests of the exam. The questions of a passage count one by one. */
  tests() {
    this.exam ??= this.select(Topic, 'examCardNum > 0').map(topic => {
      const cards = this.select(Card, 'parentId = ? ORDER BY orderIndex', topic.id)
      const questionIds = cards.flatMap(card => {
        const parts = card.hasChild ? this.select(Card, 'parentId = ?', card.id) : []
        return (parts.length ? parts : [card]).map(({ id }) => id!)
      })
      return { topic, questionIds, isHeard: cards.some(({ frontSound }) => frontSound) }
    })
    return this.exam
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
