import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, inject, test } from 'vitest'
import { SetSource, TalkType } from '../../shared/records/codes'
import { crc32 } from '../../shared/wire/types'
import { startServer } from '../http/server'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'
import { openStore } from './open-store'
import type { Store } from './store'
import { createTables } from './tables'
import { indexOtherLetters, upgrade, upgrades } from './upgrades'
import { Words } from './words'

const lastMark = 4_000_000_000_000

/** What the first release left, as far as later ones have it in another form. */
const earlier = `
  CREATE TABLE Clock(mark INTEGER NOT NULL);
  INSERT INTO Clock VALUES(${lastMark});
  CREATE TABLE Account(
    id TEXT PRIMARY KEY,
    account TEXT NOT NULL UNIQUE COLLATE NOCASE,
    name TEXT NOT NULL,
    email TEXT NOT NULL,
    password BLOB NOT NULL,
    privacy INTEGER NOT NULL DEFAULT 1,
    userType INTEGER NOT NULL DEFAULT 0,
    status INTEGER NOT NULL DEFAULT 0,
    permissions TEXT NOT NULL DEFAULT '[]'
  );
  INSERT INTO Account(id, account, name, email, password) VALUES(
    'ann', 'old_learner', 'Ánn Smith', 'a@example.org',
    X'0e403a7bb987b8822021a58a689b8d461ae5fd476f6335c197c29c7b0336e28469da43b690124d64a2883760b0af9bb1'
  );
  CREATE TABLE Answer(
    session TEXT NOT NULL,
    request TEXT NOT NULL,
    content TEXT NOT NULL,
    reply TEXT NOT NULL,
    time INTEGER NOT NULL,
    PRIMARY KEY(session, request)
  );
  CREATE TABLE CardProgress(
    boxNum INTEGER, cardType INTEGER, dataType INTEGER, difficultyLevel INTEGER, languageId INTEGER,
    lastResult INTEGER, progress INTEGER, status INTEGER, appId TEXT, cardId TEXT, lastUpdate INTEGER,
    parentId TEXT, realParentId TEXT, id TEXT, userId TEXT, gamesPlayed TEXT, history TEXT,
    reviewDate INTEGER, mark INTEGER NOT NULL, PRIMARY KEY(userId, id)
  );
  INSERT INTO CardProgress(id, userId, appId, cardId, boxNum, lastUpdate, mark)
    VALUES('7_ann', 'ann', '${appId}', '7', 4, 1000, ${lastMark});
`

test.skipIf(inject('postgres'))('a data file of the first release goes on as it was', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'upgrade-'))
  const file = join(folder, 'study.sqlite')
  new Database(file).exec(earlier).close()
  // Once more after the upgrade: what is new by then stays as well.
  for (const cardId of ['8', '9']) {
    const server = await startServer({ port: 0, database: file, appFolder: folder })
    const device = new Device(server.address)
    await device.signIn('old_learner')
    const changed = async (since: number) => {
      const args = { userId: device.userId, appId, parentId: undefined, since }
      return (await device.call('getCardsProgress', args)).map(record => record.cardId)
    }
    expect(await changed(-1)).toContain('7')
    const known = device.mark
    expect(known).toBeGreaterThanOrEqual(lastMark)
    await device.call('updateCardProgress', { records: [device.progress(cardId)] })
    expect(await changed(known)).toEqual([cardId])

    const friend = new Device(server.address)
    await friend.signUp(`friend_${cardId}`)
    const found = await friend.call('findProfiles', { userId: friend.userId, search: 'smi ann' })
    expect(found).toMatchObject([{ userId: 'ann' }])
    await server.close()
  }
  rmSync(folder, { recursive: true })
})

test('published upgrades never change: new ones come last, and their checksums here', () => {
  const checksums = upgrades.map(step =>
    typeof step === 'string' ? crc32(step.replace(/\s+/g, ' ')) : step.name,
  )
  expect(checksums).toEqual([
    4209477092,
    1000963363,
    2848654972,
    3610381660,
    569032168,
    'indexAccounts',
    657708894,
    3850301748,
    'beginSessionTimes',
    1588524464,
    'indexOtherLetters',
    3942920466,
    2771419721,
    1999554179,
    1042428247,
    124586913,
    2215431386,
    201503113,
    1430740408,
    'indexVowelSigns',
    'linkCopies',
  ])
})

test('names that were stored with letters of their own are found without them', async () => {
  const data = await emptyDatabase()
  const store = openStore(data.database)
  await createTables(store)
  for (const word of ['søren', 'soren', 'øster', 'smith']) {
    await store.put('SearchWord', { kind: 'account', word, id: 'ann' })
  }
  await indexOtherLetters(store)
  const found = await store.all<{ word: string }>('SELECT word FROM SearchWord ORDER BY word')
  expect(found.map(({ word }) => word)).toEqual(['oster', 'smith', 'soren'])
  await store.close()
  data.remove()
})

async function runAgain(store: Store, number: number) {
  await store.run('DELETE FROM Upgrade WHERE number >= ?', number)
  await upgrade(store, upgrades.slice(0, number))
}

test('names and card sets that were stored without their vowels are found with them', async () => {
  const data = await emptyDatabase()
  const store = openStore(data.database)
  await createTables(store)
  const account = { account: 'kru', email: '', password: Buffer.from('') }
  await store.put('Account', { ...account, id: 'ann', name: 'ครู Ann' })
  await store.put('Topic', { id: '7', userId: '', mark: 1, name: 'हिन्दी', userName: 'Ann' })
  for (const [kind, id, word] of [
    ['account', 'ann', 'คร'],
    ['set', '7', 'हनद'],
  ]) {
    await store.put('SearchWord', { kind, word, id })
  }
  await runAgain(store, 20)
  const words = new Words(store)
  const find = (kind: string, text: string) => words.find(kind, text, 10, 'true')
  expect(await find('account', 'ครู')).toEqual(['ann'])
  expect(await find('account', 'คร ann')).toEqual(['ann'])
  expect(await find('account', 'ครี')).toEqual([])
  expect(await find('set', 'हिन्दी')).toEqual(['7'])
  await store.close()
  data.remove()
})

test('copies of card sets that nobody finds any more are deleted', async () => {
  const data = await emptyDatabase()
  const store = openStore(data.database)
  await createTables(store)
  const put = (id: string, row: object) =>
    store.put('Topic', { id, userId: '', status: 1, mark: 1, ...row })
  await put('lost', {})
  await put('found', {})
  await put('deleted', { status: -1 })
  await put('own', { userId: 'ann' })
  await store.run("INSERT INTO Published VALUES('found')")
  for (const parentId of ['lost', 'found', 'own']) {
    await store.put('Card', { id: `in ${parentId}`, parentId, mark: 1 })
  }
  await runAgain(store, 19)
  const ids = async (table: string) =>
    (await store.all<{ id: string }>(`SELECT id FROM ${table} ORDER BY id`)).map(({ id }) => id)
  expect(await ids('Topic')).toEqual(['deleted', 'found', 'own'])
  expect(await ids('Card')).toEqual(['in found', 'in own'])
  await store.close()
  data.remove()
})

test('copies of shared cards find their cards, and bring what was written there', async () => {
  const data = await emptyDatabase()
  const store = openStore(data.database)
  await createTables(store)
  const put = (id: number, parentId: string, orderIndex: number, frontText = String(orderIndex)) =>
    store.put('Card', { id: String(id), parentId, orderIndex, frontText, status: 1, mark: 1 })
  const ask = (id: number, parentId: number) =>
    store.put('Discussion', {
      ...{ id: String(id), parentId: String(parentId), userId: 'ann', type: TalkType.card },
      ...{ content: 'Why?', image: '', createdTime: id },
    })
  // Ann has imported Tess' cards and shared them again, and Bob has imported hers.
  const copies = { 20: ['', '10'], 30: ['ann', '20'], 40: ['', '30'], 50: ['bob', '40'] }
  for (const [topicId, [userId, setId]] of Object.entries(copies)) {
    await store.put('ImportedSet', { userId, source: SetSource.here, setId, topicId })
  }
  const places = Array.from({ length: 15 }, (_, index) => index + 1)
  for (const place of places) {
    await put(120 - place, '10', place)
    for (const parentId of Object.keys(copies)) await put(+parentId * 10 + place, parentId, place)
    await ask(place, 500 + place)
  }
  // Ann had deleted the last card, and written one before she shared them. So has Bob, whose card nobody else has.
  await put(398, '30', 15, 'hers')
  await store.run("UPDATE Card SET frontText = 'hers' WHERE id IN ('415', '515')")
  await put(999, '50', 15, 'his')
  await ask(16, 999)

  await store.run('DELETE FROM Upgrade WHERE number >= 21')
  await store.setUp(() => upgrade(store))
  const sql = 'SELECT parentId FROM Discussion ORDER BY createdTime'
  const found = await store.all<{ parentId: string }>(sql)
  expect(found.map(({ parentId }) => +parentId)).toEqual([
    ...places.slice(0, -1).map(one => 120 - one),
    398,
    999,
  ])
  await store.close()
  data.remove()
})

test('an upgrade runs once, also when two processes begin together, and others go on', async () => {
  const data = await emptyDatabase()
  const first = openStore(data.database)
  const stores = inject('postgres') ? [first, openStore(data.database)] : [first]
  await createTables(first)
  const account = { id: 'ann', account: 'ann', name: '', email: '', password: Buffer.from('') }
  await first.put('Account', account)
  const read = () => Promise.all(stores.map(store => store.first('SELECT * FROM Account')))
  for (const row of await read()) expect(row).toMatchObject({ id: 'ann', privacy: 1 })

  const next = [
    ...upgrades,
    'ALTER TABLE Account ADD COLUMN likesTea INTEGER NOT NULL DEFAULT 1',
    'UPDATE Account SET privacy = privacy + 1',
  ]
  await Promise.all([...stores, first].map(store => store.setUp(() => upgrade(store, next))))
  // Within a transaction too, since some of the statements were planned before.
  for (const store of stores) await store.write(read)
  for (const row of await read()) expect(row).toMatchObject({ id: 'ann', privacy: 2, likesTea: 1 })
  for (const store of stores) await store.close()
  data.remove()
})

test.runIf(inject('postgres'))('a process that starts waits for nobody who saves', async () => {
  const data = await emptyDatabase()
  const [running, starting] = [openStore(data.database), openStore(data.database)]
  await createTables(running)
  await running.write(async () => {
    await running.put('Card', { id: '1', mark: 1 })
    // Whoever wants to save something next would have to wait behind it.
    await createTables(starting)
  })
  for (const store of [running, starting]) await store.close()
  data.remove()
})
