import type { Field } from '../../shared/records/fields'
import { storedFields } from '../../shared/records/json'
import { type RecordType, simpleName, unsentFields } from '../../shared/records/record'
import { columnNames, defaultOf, fromRow, toRow, type Value } from '../../shared/records/row'
import { runYielding } from '../basics/event-loop'
import { Refused } from '../basics/refused'
import { noteFiles } from './file-places'
import type { Argument, Store } from './store'

export type Condition = readonly [sql: string, ...values: Argument[]]

/** In characters: far more than a card or the answers in a topic need. */
const longest = 2 * 1024 * 1024

/** More than learners have of anything, and little enough to be sent without keeping others waiting. */
const mostRead = 10_000

/** Times and counts are compared as numbers. */
const affinity = ({ kind, isId }: Field) =>
  kind === 'int' || kind === 'Integer' || kind === 'boolean' || (/^long$/i.test(kind) && !isId)
    ? 'INTEGER'
    : 'TEXT'

/** The table of one kind of record, each row with the mark of its last change. */
export class RecordTable<T extends object> {
  readonly name: string
  readonly selection: string
  readonly insertion: string
  /** The columns that hold texts, and lists as texts. */
  readonly texts: readonly string[]
  private readonly timeAt: number

  constructor(
    private readonly store: Store,
    readonly type: RecordType<T>,
    /** The fields that tell one row from all others. */
    private readonly key = 'userId, id',
    /** The fields by which rows are looked for. */
    private readonly index = 'userId, mark',
  ) {
    this.name = simpleName(type)
    const names = columnNames(type)
    this.texts = storedFields(type).flatMap(({ name, field }) =>
      affinity(field) === 'TEXT' ? name : [],
    )
    this.timeAt = names.indexOf('lastUpdate')
    this.selection = `SELECT ${names} FROM ${this.name} WHERE `
    this.insertion = this.insertionWithout([])
  }

  /** The statement that writes a row. An existing one keeps the fields that the sender doesn't know. */
  private insertionWithout(unsent: readonly string[]) {
    const names = columnNames(this.type)
    const changes = [...names, 'mark']
      .filter(name => !unsent.includes(name))
      .map(name => `${name} = excluded.${name}`)
    // Two learners may write a new row with the same id at the same time. It stays with the first one.
    const isTheirs = names.includes('userId') ? `AND ${this.name}.userId = excluded.userId` : ''
    return `INSERT INTO ${this.name}(${names},mark)
      VALUES(${names.map(() => '?')},?)
      ON CONFLICT(${this.key}) DO UPDATE SET ${changes}
      WHERE excluded.lastUpdate > ${this.name}.lastUpdate ${isTheirs}`
  }

  async create() {
    const definitions = storedFields(this.type).map(({ name, field }) => [name, affinity(field)])
    const columns = definitions.map(definition => definition.join(' '))
    const { index, key, store, name: table } = this
    await store.define(`
      CREATE TABLE IF NOT EXISTS ${table}(${columns}, mark INTEGER NOT NULL, PRIMARY KEY(${key}));
    `)
    const existing = await store.columnsOf(table)
    for (const { name, field } of storedFields(this.type)) {
      if (existing.includes(name)) continue
      const column = `${name} ${affinity(field)}${defaultOf(field)}`
      await store.define(`ALTER TABLE ${table} ADD COLUMN ${column}`)
    }
    // Asking for an index that is there would still keep all other processes from writing until the upgrade is over.
    const name = `${table}Index`
    if (!(await store.hasIndex(name))) {
      await store.define(`CREATE INDEX ${name} ON ${table}(${index})`)
    }
  }

  async select(...[condition, ...values]: Condition): Promise<T[]> {
    const limit = condition.includes(' LIMIT ') ? '' : ` LIMIT ${mostRead}`
    const rows = await this.store.lists(this.selection + condition + limit, ...values)
    return runYielding(this.records(rows), this.store.begun)
  }

  /**
   * For lists of what others wrote: longer texts are cut, and longer lists left out, so that nobody can make a row that
   * keeps the whole list from being read.
   */
  async selectShort(most: number, ...[condition, ...values]: Condition): Promise<T[]> {
    const columns = storedFields(this.type).map(({ name, field }) => {
      if (affinity(field) !== 'TEXT') return name
      if (field.kind === 'text') return `substr(${name}, 1, ${most})`
      return `CASE WHEN length(${name}) <= ${most} THEN ${name} END`
    })
    const sql = `SELECT ${columns} FROM ${this.name} WHERE ${condition}`
    return runYielding(this.records(await this.store.lists(sql, ...values)), this.store.begun)
  }

  /**
   * The rows with the earliest marks. If there may be more, the result has the `mark` of the last one, from which
   * devices ask on. So it includes all rows with this mark, even if these are more than `length`.
   */
  async selectPart(
    length: number,
    ...[condition, ...values]: Condition
  ): Promise<{ records: T[]; mark?: number }> {
    const { begun } = this.store
    const selection = `SELECT ${columnNames(this.type)}, mark FROM ${this.name} WHERE ${condition}`
    const rows = await this.store.lists(`${selection} ORDER BY mark LIMIT ?`, ...values, length)
    if (rows.length < length) return { records: await runYielding(this.records(rows), begun) }
    const markOf = (row: readonly Value[]) => Number(row.at(-1))
    const mark = markOf(rows.at(-1)!)
    const before = rows.filter(row => markOf(row) < mark)
    const last = await this.store.lists(`${selection} AND mark = ?`, ...values, mark)
    return { records: await runYielding(this.records([...before, ...last]), begun), mark }
  }

  private *records(rows: readonly Value[][]) {
    const records: T[] = []
    for (const row of rows) {
      records.push(fromRow(this.type, row))
      yield
    }
    return records
  }

  /** Writes the records that are newer than the rows which are here. */
  async save(records: readonly T[], mark: number) {
    let written = 0
    const rows = records.map(record => {
      const row = toRow(this.type, record)
      // A time in the future, from a wrong clock, would block all later changes.
      const time = Number(row[this.timeAt] ?? -1)
      row[this.timeAt] = time > 0 ? Math.min(time, mark) : mark
      const length = row.reduce<number>((sum, value) => sum + String(value ?? '').length, 0)
      if (length > longest) throw new Refused('impossible', 'A record is too long')
      written += length
      return [...row, mark]
    })
    // All records of a request come from the same app.
    const unsent = unsentFields(records[0] ?? {})
    const insertion = unsent.length ? this.insertionWithout(unsent) : this.insertion
    await this.store.runAll(insertion, rows)
    const keyAt = columnNames(this.type).indexOf(this.key.split(',')[0]!)
    await noteFiles(
      this.store,
      this.name,
      rows.map(row => [String(row[keyAt]), row.join(' ')]),
    )
    this.store.noteWritten(written)
  }
}
