import { readFileSync } from 'node:fs'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { expect, it } from 'vitest'
import { general } from '../../shared/editions/general'
import { listening } from '../../shared/editions/listening'
import {
  Card,
  CardProgress,
  KnownMark,
  Sent,
  Topic,
  Waiting,
  WaitingUpload,
} from '../../shared/records'
import type { Field } from '../../shared/records/fields'
import { fromJson, storedFields, toJson } from '../../shared/records/json'
import type { RecordType } from '../../shared/records/record'
import { databasePlans } from './databases'
import { createEngine } from './engine'
import { openMemoryDatabases } from './memory'
import { Databases } from './store'

const tables = Object.entries(databasePlans).flatMap(([database, { tables }]) =>
  Object.entries(tables).map(([table, type]): [string, RecordType] => [
    `${database}.${table}`,
    type,
  ]),
)

/** A value that differs from the field's default. */
function sample({ kind, element, key, isId, initial }: Field, seed: number): unknown {
  if (kind === 'list') return [sample(element!, seed), sample(element!, seed + 1)]
  if (kind === 'map') return new Map([[sample(key!, seed), sample(element!, seed)]])
  if (kind === 'boolean') return !initial()
  if (kind === 'text') return `text "${seed}"`
  if (kind === 'double') return seed + 0.5
  return isId ? `9${'0'.repeat(15)}${100 + seed}` : 1000 + seed
}

/** The fields that are stored, without those that exist only in messages. */
function storedPart(type: RecordType, record: object) {
  const stored = storedFields(type).filter(({ constant }) => constant === undefined)
  const names = stored.map(({ property, field }) => field.textOf ?? property)
  return names.map(name => [name, (record as Record<string, unknown>)[name]])
}

it.each(tables)('%s gives a record back as it was', async (place, type) => {
  const values = type.fields.map(([name, field], index) => [name, sample(field, index + 1)])
  const full = type.repair(type.create(Object.fromEntries(values)))
  expect(storedPart(type, fromJson(type, toJson(type, full)))).toEqual(storedPart(type, full))

  const databases = await openMemoryDatabases()
  const store = databases[place.split('.')[0] as keyof typeof databasePlans].store(type)
  await store.save([full])
  const [loaded] = await store.load()
  expect(storedPart(type, loaded!)).toEqual(storedPart(type, full))
})

it('stores texts of any length and language, also beside each other in one row', async () => {
  const { learner } = await openMemoryDatabases()
  const texts = ['', 'Đây là gì? 「猫」 🐈', 'ế'.repeat(21_000), 'x'.repeat(200_000), 'the end']
  const cards = texts.map((frontText, index) =>
    Card.create({ id: String(index), frontText, backText: texts.at(-1 - index)!, frontHint: '✓' }),
  )
  await learner.store(Card).save(cards)
  const stored = await learner.store(Card).load('true ORDER BY id')
  const written = ({ backText, frontHint, frontText }: Card) => [frontText, backText, frontHint]
  expect(stored.map(written)).toEqual(cards.map(written))
})

it('stores what follows a text for which the memory has to grow', async () => {
  const { learner } = await openMemoryDatabases()
  const card = Card.create({ id: '1', backText: 'x'.repeat(20_000_000), frontText: 'the end' })
  await learner.store(Card).save([card])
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
  file.exec(`CREATE TABLE Card(id text PRIMARY KEY NOT NULL UNIQUE, orderIndex integer, parentId text,
    frontText text, backTexts text, lastUpdate text);
    INSERT INTO Card VALUES('1', '', '', 'old', '["cut', 'soon'), ('2', 7, '5', NULL, '["a"]', '9')`)
  const cards = new Databases(createEngine(sqlite3, async () => file)).learner.store(Card)

  const [damaged, whole] = await cards.load('true ORDER BY id')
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
  await cards.save([Card.copy(whole!, { gameTypes: [1, 3] })])
  expect(await cards.load('gameTypes = ?', ['[1,3]'])).toHaveLength(1)
})

it('finds all boxes that an earlier version stored', async () => {
  const sqlite3 = await sqlite3InitModule()
  const file = new sqlite3.oo1.DB(':memory:')
  file.exec(`CREATE TABLE CardProgress(id text PRIMARY KEY NOT NULL UNIQUE, userId text, parentId text,
      cardId text, boxNum integer, lastUpdate text, appId text);
    CREATE TABLE CardIdData(id text PRIMARY KEY NOT NULL UNIQUE, userId text, parentId text, appId text,
      cardBox1 text, cardBox2 text, cardBoxn text, lastUpdate text, database integer);
    INSERT INTO CardProgress VALUES
      ('7_11_me', 'me', '5', '11', 1, '100', '7'), ('11_me', 'me', '5', '11', 4, '200', '7'),
      ('7_12_me', 'me', '5', '12', 3, '100', '7');
    INSERT INTO CardIdData VALUES
      ('me_5_7', 'me', '5', '7', '[12]', '[6000000000000001,"14"]', '[15]', '100', 2),
      ('me_6_7', 'me', '6', '7', '[16', NULL, '', '100', 2)`)
  const boxes = async () => {
    const { learner } = new Databases(createEngine(sqlite3, async () => file))
    const progress = await learner.store(CardProgress).load('true ORDER BY cardId')
    return progress.map(({ id, boxNum }) => [id, boxNum])
  }
  const kept = [
    ['7_11_me', 4],
    ['7_12_me', 3],
    ['7_14_me', 2],
    ['7_15_me', 5],
    ['7_6000000000000001_me', 2],
  ]
  expect(await boxes()).toEqual(kept)
  expect(await boxes()).toEqual(kept)
})

it('keeps no rows of deleted topics and cards, but brings back what was added to such a topic', async () => {
  const sqlite3 = await sqlite3InitModule()
  const file = new sqlite3.oo1.DB(':memory:')
  file.exec(`CREATE TABLE Topic(id text PRIMARY KEY NOT NULL UNIQUE, parentId text, name text, userId text,
      lastUpdate text, status integer);
    CREATE TABLE Card(id text PRIMARY KEY NOT NULL UNIQUE, parentId text, userId text, lastUpdate text,
      status integer);
    INSERT INTO Topic VALUES('1', '-100', 'gone', 'ann', '5', -1), ('2', '-100', 'filled', 'ann', '6', -1),
      ('3', '-100', 'here', 'ann', '7', 1);
    INSERT INTO Card VALUES('11', '1', 'ann', '5', -1), ('12', '2', 'ann', '8', 1), ('13', '3', 'ann', '9', -1)`)
  const { learner } = new Databases(createEngine(sqlite3, async () => file))
  const topics = await learner.store(Topic).load('true ORDER BY id')
  expect(topics.map(({ name, lastUpdate, status }) => [name, lastUpdate, status])).toEqual([
    ['filled', 7, 1],
    ['here', 7, 1],
  ])
  expect((await learner.store(Card).load()).map(({ id }) => id)).toEqual(['12'])
  const waiting = await learner.store(Waiting).load()
  expect(waiting).toMatchObject([{ id: 'Topic 2', recordId: '2', userId: 'ann', time: 7 }])
  const told = await learner.store(Sent).load('true ORDER BY id')
  expect(told.map(({ id, content }) => [id, fromJson(Topic, JSON.parse(content))])).toMatchObject([
    ['Card 11', { id: '11', parentId: '1', lastUpdate: 5, status: -1 }],
    ['Card 13', { id: '13', parentId: '3', lastUpdate: 9, status: -1 }],
    ['Topic 1', { id: '1', name: 'gone', userId: 'ann', lastUpdate: 5, status: -1 }],
  ])
})

it('drops the words that guests looked up where they can not open them', async () => {
  const sqlite3 = await sqlite3InitModule()
  const file = new sqlite3.oo1.DB(':memory:')
  const { appId } = general
  const local = (id: number) => String(1_700_000_000_000 + id)
  const topic = (id: string, importedId: string, app: string = appId, owner = 'guest') =>
    `('${id}', '${importedId}', '${app}', '${owner}')`
  const topics = [
    topic(local(1), '-500'),
    topic(local(2), '-1'),
    topic(local(3), '-500', listening.appId),
    topic(local(4), '-500', appId, 'ann'),
    topic('5700000000000000', '-500', appId, 'ann'),
  ]
  file.exec(`CREATE TABLE Topic(id text PRIMARY KEY NOT NULL UNIQUE, importedId text, appId text,
      userId text);
    CREATE TABLE Card(id text PRIMARY KEY NOT NULL UNIQUE, parentId text);
    CREATE TABLE KnownMark(id text PRIMARY KEY NOT NULL UNIQUE, mark text);
    INSERT INTO KnownMark VALUES('CardDaily ann ${appId}', '100');
    CREATE TABLE CardProgress(id text PRIMARY KEY NOT NULL UNIQUE, cardId text, userId text, appId text);
    INSERT INTO Topic VALUES ${topics};
    INSERT INTO Card SELECT 'card ' || id, id FROM Topic;
    INSERT INTO CardProgress SELECT '7_' || id || '_me', id, 'me', '7' FROM Card`)
  const { learner } = new Databases(createEngine(sqlite3, async () => file))
  const left = [local(2), local(3), local(4), '5700000000000000']
  const idsIn = async (sql: string) => (await learner.query(sql)).map(({ id }) => id)
  expect(await idsIn('SELECT id FROM Topic ORDER BY id')).toEqual(left)
  expect(await idsIn('SELECT parentId AS id FROM Card ORDER BY id')).toEqual(left)
  expect(await idsIn('SELECT cardId AS id FROM CardProgress')).toHaveLength(left.length)
})

it('sends own topics and cards again that an older service had refused, once', async () => {
  const sqlite3 = await sqlite3InitModule()
  const file = new sqlite3.oo1.DB(':memory:')
  const [own, later] = ['2305843009213693952', '2305843009213693953']
  const { learner } = new Databases(createEngine(sqlite3, async () => file))
  await learner.store(KnownMark).save([KnownMark.create({ id: 'CardDaily ann 7', mark: 100 })])
  const made = { userId: 'ann', lastUpdate: 1000 }
  await learner
    .store(Topic)
    .save([
      Topic.create({ ...made, id: own }),
      Topic.create({ ...made, id: '4785074604081152' }),
      Topic.create({ ...made, id: later, userId: 'a guest' }),
    ])
  await learner.store(Card).save([Card.create({ ...made, id: later, parentId: own })])
  // As the earlier version left it.
  file.exec('PRAGMA application_id = 0; PRAGMA user_version = 21')
  for (const expected of [[`Card ${later}`, `Topic ${own}`], []]) {
    const { learner } = new Databases(createEngine(sqlite3, async () => file))
    const waiting = await learner.store(Waiting).load('true ORDER BY id')
    expect(waiting.map(({ id }) => id)).toEqual(expected)
    await learner.store(Waiting).remove('true')
  }
})

it('updates the tables of a full device with the room of its reserve', async () => {
  const sqlite3 = await sqlite3InitModule()
  const file = new sqlite3.oo1.DB(':memory:')
  const open = () => new Databases(createEngine(sqlite3, async () => file)).learner.store(Card)
  await open().save([Card.create({ id: '1', frontText: 'kept' })])
  file.exec(`DROP INDEX CardParent; PRAGMA application_id = 0;
    PRAGMA max_page_count = ${file.selectValue('PRAGMA page_count')};
    CREATE TABLE Filling(content)`)
  const fill = (size: number) => file.exec(`INSERT INTO Filling VALUES(randomblob(${size}))`)
  for (const size of [4000, 1])
    expect(() => {
      while (true) fill(size)
    }).toThrow('full')
  expect((await open().load()).map(({ frontText }) => frontText)).toEqual(['kept'])
})

it('takes over what an earlier version has stored after this one', async () => {
  const sqlite3 = await sqlite3InitModule()
  const file = new sqlite3.oo1.DB(':memory:')
  const open = () => new Databases(createEngine(sqlite3, async () => file)).learner
  const learner = open()
  const upload = (id: string) => WaitingUpload.create({ id, userId: 'ann', content: id })
  await learner.store(Topic).save(['1', '2'].map(id => Topic.create({ id, userId: 'ann' })))
  await learner.store(WaitingUpload).save([upload('before.png ann')])
  await learner.store(KnownMark).save([KnownMark.create({ id: 'Topic ann 7', mark: 100 })])

  // Earlier versions kept the rows of what was deleted, and files under their paths alone.
  file.exec('PRAGMA application_id = 1; UPDATE Topic SET status = -1 WHERE id = 1')
  await learner.store(WaitingUpload).save([upload('before.png'), upload('since.png')])

  const after = open()
  expect((await after.store(Topic).load()).map(({ id }) => id)).toEqual(['2'])
  const uploads = await after.store(WaitingUpload).load('true ORDER BY id')
  expect(uploads.map(({ id }) => id)).toEqual(['before.png ann', 'since.png ann'])
  // The earlier version may not know all columns of what it has fetched.
  expect(await after.store(KnownMark).load()).toMatchObject([{ mark: 0 }])
})
