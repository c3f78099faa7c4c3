/*
 * Exercises the app's databases in memory: what is saved comes back unchanged, published columns
 * remain, and old, damaged, full or downgraded files are brought up to date. The upgrade tests
 * wrap one in-memory `file` in a new engine, which prepares it again as a fresh start would.
 * Beforehand they change the file by plain SQL, past the engine. Setting another `application_id`
 * matters most there: it no longer equals the hash from `markOf`, so `updateTables` does its work
 * again.
 */
import { readFileSync } from 'node:fs'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { expect, it } from 'vitest'
import { Day } from '../../shared/basics/day'
import { Card, CardProgress, KnownMark, Waiting } from '../../shared/records'
import type { Field } from '../../shared/records/fields'
import { fromJson, storedFields, toJson } from '../../shared/records/json'
import type { RecordType } from '../../shared/records/record'
import { databasePlans } from './databases'
import { createEngine } from './engine'
import { openMemoryDatabases } from './memory'
import { Databases } from './store'
import { firstUpgrade } from './upgrades'

/**
 * A type that belongs to several databases appears once for each, such as `learner.KnownMark` and
 * `account.KnownMark`.
 */
const tables = Object.entries(databasePlans).flatMap(([database, { tables }]) =>
  Object.entries(tables).map(([table, type]): [string, RecordType] => [
    `${database}.${table}`,
    type,
  ]),
)

/** A value that differs from the field's default. */
function sample({ kind, element, key, isId, initial }: Field, seed: number): unknown {
  // Two different elements, so that a lost or swapped one shows.
  if (kind === 'list') return [sample(element!, seed), sample(element!, seed + 1)]
  if (kind === 'map') return new Map([[sample(key!, seed), sample(element!, seed)]])
  if (kind === 'boolean') return !initial()
  // The quotation marks have to be escaped in JSON, so a missing escape would show.
  if (kind === 'text') return `text "${seed}"`
  if (kind === 'double') return seed + 0.5
  // Seed 1 gives the 19 digits 9000000000000000101. That fits into SQLite's 64-bit integers, but a
  // JavaScript number would round it, so ids must stay exact on the whole way.
  return isId ? `9${'0'.repeat(15)}${100 + seed}` : 1000 + seed
}

/** The fields that are stored, without those that exist only in messages. */
function storedPart(type: RecordType, record: object) {
  const stored = storedFields(type).filter(({ constant }) => constant === undefined)
  // A field with `textOf` is compared through the property named there.
  const names = stored.map(({ property, field }) => field.textOf ?? property)
  return names.map(name => [name, (record as Record<string, unknown>)[name]])
}

it.each(tables)('%s gives a record back as it was', async (place, type) => {
  // The position is the seed, so neighbouring fields of the same kind get different numbers and
  // texts, and mixed-up columns are noticed.
  const values = type.fields.map(([name, field], index) => [name, sample(field, index + 1)])
  const full = type.repair(type.create(Object.fromEntries(values)))
  expect(storedPart(type, fromJson(type, toJson(type, full)))).toEqual(storedPart(type, full))

  const databases = await openMemoryDatabases()
  // The store is chosen by type, not by table name: `Profile`, for example, lives in the table
  // `UserProfile`.
  const store = databases[place.split('.')[0] as keyof typeof databasePlans].store(type)
  await store.save([full])
  const [loaded] = await store.load()
  expect(storedPart(type, loaded!)).toEqual(storedPart(type, full))
})

it('stores texts of any length and language, also beside each other in one row', async () => {
  const { learner } = await openMemoryDatabases()
  const texts = ['', 'Đây là gì? 「猫」 🐈', 'ế'.repeat(21_000), 'x'.repeat(200_000), 'the end']
  // The back texts run in the opposite order. The empty front text is stored beside 'the end', and
  // the one of 200,000 characters beside the short one in several scripts.
  const cards = texts.map((frontText, index) =>
    Card.create({ id: String(index), frontText, backText: texts.at(-1 - index)!, frontHint: '✓' }),
  )
  await learner.store(Card).save(cards)
  // Ids are sorted as text, which matches the order of `cards` only while the indexes have one
  // digit.
  const stored = await learner.store(Card).load('true ORDER BY id')
  const written = ({ backText, frontHint, frontText }: Card) => [frontText, backText, frontHint]
  expect(stored.map(written)).toEqual(cards.map(written))
})

it('stores what follows a text for which the memory has to grow', async () => {
  const { learner } = await openMemoryDatabases()
  const card = Card.create({ id: '1', backText: 'x'.repeat(20_000_000), frontText: 'the end' })
  await learner.store(Card).save([card])
  // SQLite counts the characters itself, so the long text needn't be read back.
  const [row] = await learner.query('SELECT length(backText) AS length, frontText FROM Card')
  expect(row).toEqual({ length: 20_000_000, frontText: 'the end' })
})

it('has the tables and columns of published versions, where learners have their data', async () => {
  const published: Record<string, string> = JSON.parse(
    readFileSync(new URL('published.json', import.meta.url), 'utf8'),
  )
  const databases = await openMemoryDatabases()
  for (const [place, names] of Object.entries(published)) {
    const [database, table] = place.split('.')
    const columns = await databases[database as keyof typeof databasePlans].query(
      'SELECT name FROM pragma_table_info(?)',
      [table],
    )
    const missing = names.split(' ').filter(name => !columns.some(column => column.name === name))
    expect(missing, place).toEqual([])
  }
})

it('gives an old table its missing columns, and reads around what is damaged', async () => {
  const sqlite3 = await sqlite3InitModule()
  const file = new sqlite3.oo1.DB(':memory:')
  // The first row has texts where a number and a time belong, and a list that breaks off. The
  // second has a null text. The table also lacks newer columns such as `status` and `gameTypes`.
  file.exec(`CREATE TABLE Card(id text PRIMARY KEY NOT NULL UNIQUE, orderIndex integer, parentId text,
    frontText text, backTexts text, lastUpdate text);
    INSERT INTO Card VALUES('1', '', '', 'old', '["cut', 'soon'), ('2', 7, '5', NULL, '["a"]', '9')`)
  const cards = new Databases(createEngine(sqlite3, async () => file)).learner.store(Card)

  const [damaged, whole] = await cards.load('true ORDER BY id')
  // Unreadable values become undefined or an empty list without losing the rest of the row.
  // `status` and `gameTypes` come from the added columns.
  expect(damaged).toMatchObject({
    frontText: 'old',
    orderIndex: undefined,
    parentId: undefined,
    backTexts: [],
    lastUpdate: undefined,
    status: 1,
    gameTypes: [],
  })
  expect(whole).toMatchObject({ orderIndex: 7, parentId: '5', frontText: '', backTexts: ['a'] })
  // Writes to a column that the old table didn't have. The list is stored as compact JSON, so a
  // condition can compare it as text.
  await cards.save([Card.copy(whole!, { gameTypes: [1, 3] })])
  expect(await cards.load('gameTypes = ?', ['[1,3]'])).toHaveLength(1)
})

it('gives each answer a time of its own, and lets cards be due that were answered', async () => {
  const sqlite3 = await sqlite3InitModule()
  const file = new sqlite3.oo1.DB(':memory:')
  // Each engine remembers only what it has opened itself, so another call prepares the same file
  // again.
  const open = () => new Databases(createEngine(sqlite3, async () => file)).learner
  const learner = open()
  const time = Date.UTC(2026, 11, 24)
  const card = (id: string, history: number[], answerTimes: number[], reviewDate = time + 9) =>
    CardProgress.create({ id, history, answerTimes, reviewDate, lastUpdate: time })
  const cards = [
    card('looked up', [], [], 0),
    card('all known', [1, 0], [time - 5, time]),
    { ...card('not due', [1, 0, 1], [], 0), boxNum: 2 },
    card('some known', [0, 1, 1], [0, 0, time]),
    card('wrong clock', [0, 1, 1], [time - 9, time * 2, time * 2 + 1]),
  ]
  const answered = ['CardProgress', 'CardDaily letter', 'TopicProgress begun']
  const marks = ['CardDaily ann 7', 'CardProgress ann 7', 'Topic ann 7']
  await learner.write(
    learner.store(CardProgress).saving(cards),
    learner.store(Waiting).saving(answered.map(kind => Waiting.create({ id: kind, kind }))),
    learner.store(KnownMark).saving(marks.map(id => KnownMark.create({ id, mark: 5 }))),
  )
  // Both marks are 1, so `noteVersion` sees no step back, and `takeBackMarks` isn't run. With this
  // `user_version`, the slice in `updateTables` starts at 0, so all upgrades run.
  file.exec(`PRAGMA user_version = ${firstUpgrade - 1}; UPDATE LatestVersion SET mark = 1;
    UPDATE CardProgress SET cardType = NULL WHERE id = 'looked up'; PRAGMA application_id = 1`)

  const after = open()
  // A card without a type would be missing wherever the database looks for single ones.
  expect((await after.read('SELECT DISTINCT cardType FROM CardProgress', [])).values).toEqual([0])
  const progress = await after.store(CardProgress).load('true ORDER BY id')
  // Missing or zero times become small numbers by position: `[0, 0, time]` turns into `[1, 2,
  // time]`. Times after `lastUpdate` are counted back from it, so `time * 2` and `time * 2 + 1`
  // become `time - 1` and `time`.
  expect(progress.map(one => [one.id, one.answerTimes, one.reviewDate])).toEqual([
    ['all known', [time - 5, time], time + 9],
    ['looked up', [], 0],
    ['not due', [1, 2, 3], Day.add(time, 3)],
    ['some known', [1, 2, time], time + 9],
    ['wrong clock', [time - 9, time - 1, time], time + 9],
  ])
  expect((await after.store(Waiting).load()).map(({ kind }) => kind)).toEqual(['CardProgress'])
  const known = await after.store(KnownMark).load('true ORDER BY id')
  // The service may know of other review intervals.
  expect(known.map(({ mark }) => mark)).toEqual([0, 0])
})

it('updates the tables of a full device with the room of its reserve', async () => {
  const sqlite3 = await sqlite3InitModule()
  const file = new sqlite3.oo1.DB(':memory:')
  const open = () => new Databases(createEngine(sqlite3, async () => file)).learner.store(Card)
  await open().save([Card.create({ id: '1', frontText: 'kept' })])
  // The page count is read before these statements run. The file can't grow beyond it, but the
  // dropped index leaves room for the new table. Restoring that index is what later needs space.
  file.exec(`DROP INDEX CardParent; PRAGMA application_id = 0;
    PRAGMA max_page_count = ${file.selectValue('PRAGMA page_count')};
    CREATE TABLE Filling(content)`)
  const fill = (size: number) => file.exec(`INSERT INTO Filling VALUES(randomblob(${size}))`)
  // Large rows use up the free pages, then tiny ones the remaining gaps.
  for (const size of [4000, 1])
    expect(() => {
      while (true) fill(size)
    }).toThrow('full')
  // The update fails first and is rolled back. `withReserve` then drops the table `Reserve` and
  // runs it again in the freed pages.
  expect((await open().load()).map(({ frontText }) => frontText)).toEqual(['kept'])
})

it.each([
  ['after this one', ''],
  [
    'that is too old',
    `UPDATE LatestVersion SET mark = 1; PRAGMA user_version = ${firstUpgrade - 2}`,
  ],
])('fetches everything again after an earlier version %s', async (_, statements) => {
  const sqlite3 = await sqlite3InitModule()
  const file = new sqlite3.oo1.DB(':memory:')
  const open = () => new Databases(createEngine(sqlite3, async () => file)).learner
  const learner = open()
  await learner.store(KnownMark).save([KnownMark.create({ id: 'CardProgress ann 7', mark: 100 })])
  // If `LatestVersion` still has another mark, `noteVersion` reports a step back. If the
  // statements set it to 1 as well, the low `user_version` makes `updateTables` begin anew
  // instead.
  file.exec(`PRAGMA application_id = 1; ${statements}`)
  // The first engine is still open and doesn't prepare the file again, so this row is stored after
  // the upgrades ran, as an earlier version would do.
  await learner.store(CardProgress).save([CardProgress.create({ id: '1', history: [1] })])

  const after = open()
  // The time 1 shows that the upgrades ran once more for the row added since.
  expect(await after.store(CardProgress).load()).toMatchObject([{ answerTimes: [1] }])
  // The earlier version may not know all columns of what it has fetched.
  expect(await after.store(KnownMark).load()).toMatchObject([{ mark: 0 }])
})
