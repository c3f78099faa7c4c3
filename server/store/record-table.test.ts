/*
 * Runs RecordTable against one database that is opened for all the tests here and closed at the
 * end. Each test gives its record type a name of its own, so that their tables don't meet. The
 * tests cover added columns, parts that are read while others write, and the number of different
 * statements that parts need.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as fields from '../../shared/records/fields'
import { record, withUnsent } from '../../shared/records/record'
import { emptyDatabase } from '../testing/database'
import { openStore } from './open-store'
import { RecordTable } from './record-table'
import type { Store } from './store'

let data: Awaited<ReturnType<typeof emptyDatabase>>
let store: Store

beforeAll(async () => {
  data = await emptyDatabase()
  store = openStore(data.database)
})
afterAll(async () => {
  await store.close()
  data.remove()
})

/**
 * The columns that the table starts with. `later` is added to a table that has rows; the quote in
 * "it's new" has to survive in the text of ALTER TABLE.
 */
const first = { id: fields.id(), userId: fields.text(), lastUpdate: fields.time() }
const later = {
  yes: fields.flag(true),
  no: fields.flag(),
  count: fields.int(3),
  maybeCount: fields.maybeInt(),
  part: fields.double(0.5),
  name: fields.text("it's new"),
  maybeName: fields.maybeText(),
  since: fields.time(),
  topic: fields.id(),
  ids: fields.list(fields.id),
}

test('a filled table gets new fields of every type, and earlier apps leave them alone', async () => {
  const Pet = record('a.Pet', 1, first)
  const before = new RecordTable(store, Pet)
  await before.create()
  await before.save([Pet.create({ id: '1', userId: 'ann', lastUpdate: 1 })], 10)

  // The same name leads to the same table, so `create` finds it there and adds the columns that
  // are lacking.
  const Extended = record('a.Pet', 1, first, { later })
  const after = new RecordTable(store, Extended)
  await after.create()
  const load = async () => (await after.select('userId = ?', 'ann'))[0]!
  const old = await load()
  expect(old).toEqual(Extended.create({ id: '1', userId: 'ann', lastUpdate: 1 }))

  // The zero must not come back as a missing value, and 9007199254740993 would end in 2 if it
  // passed through a number.
  const values = { yes: false, no: true, count: 5, maybeCount: 0, part: 1.25, name: 'Rex' }
  const others = { maybeName: 'R', since: 8, topic: '9007199254740993', ids: ['1', '2'] }
  const changed = Extended.copy(old, { ...values, ...others, lastUpdate: 2 })
  await after.save([changed], 11)
  expect(await load()).toEqual(changed)

  const fromEarlierApp = Extended.create({ id: '1', userId: 'ann', lastUpdate: 3 })
  // This record holds defaults for the later fields, but they are marked as unsent, so the update
  // leaves their columns out and the values from mark 11 stay.
  await after.save([withUnsent(fromEarlierApp, Object.keys(later))], 12)
  expect(await load()).toEqual({ ...changed, lastUpdate: 3 })
})

test('a part lacks no row up to its mark, although another device writes meanwhile', async () => {
  const Visit = record('a.Visit', 1, first)
  const table = new RecordTable(store, Visit)
  await table.create()
  const visits = ['1', '2', '3', '4', '5', '6'].map(id => Visit.create({ id, userId: 'ann' }))
  for (const [at, visit] of visits.entries()) await table.save([visit], at + 1)

  const { lists } = store
  // The first read gets rows 1 to 3, then 1 and 2 move to mark 20 before `selectPart` goes on. The
  // part still has all three and mark 3; the rest has 4 to 6, and 1 and 2 again, which the set
  // counts once.
  vi.spyOn(store, 'lists').mockImplementationOnce(async (...asked) => {
    const rows = await lists.apply(store, asked)
    await table.save([visits[0]!, visits[1]!], 20)
    return rows
  })
  const { records, mark } = await table.selectPart(3, 'userId = ? AND mark > ?', 'ann', 0)
  const rest = await table.select('userId = ? AND mark > ?', 'ann', mark)
  const ids = new Set([...records, ...rest].map(({ id }) => id))
  expect([...ids].sort()).toEqual(visits.map(({ id }) => id))
})

test('parts of any length are read by the same statement, since each stays in memory', async () => {
  const Stay = record('a.Stay', 1, first)
  const table = new RecordTable(store, Stay)
  await table.create()
  const ids = ['1', '2', '3', '4']
  for (const [at, id] of ids.entries())
    await table.save([Stay.create({ id, userId: 'ann' })], at + 1)
  const lists = vi.spyOn(store, 'lists').mockClear()
  for (const length of [1, 2, 3]) {
    const { records } = await table.selectPart(length, 'userId = ?', 'ann')
    expect(records.map(({ id }) => id)).toEqual(ids.slice(0, length))
  }
  // Each part is full, so it takes two statements: one with the limit and one for the last mark.
  // Were the length written into the text instead of bound, three lengths would make four texts.
  expect(new Set(lists.mock.calls.map(([sql]) => sql)).size).toBe(2)
})
