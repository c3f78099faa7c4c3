import { afterAll, beforeAll, expect, test } from 'vitest'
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

  const Extended = record('a.Pet', 1, first, { later })
  const after = new RecordTable(store, Extended)
  await after.create()
  const load = async () => (await after.select('userId = ?', 'ann'))[0]!
  const old = await load()
  expect(old).toEqual(Extended.create({ id: '1', userId: 'ann', lastUpdate: 1 }))

  const values = { yes: false, no: true, count: 5, maybeCount: 0, part: 1.25, name: 'Rex' }
  const others = { maybeName: 'R', since: 8, topic: '9007199254740993', ids: ['1', '2'] }
  const changed = Extended.copy(old, { ...values, ...others, lastUpdate: 2 })
  await after.save([changed], 11)
  expect(await load()).toEqual(changed)

  const fromEarlierApp = Extended.create({ id: '1', userId: 'ann', lastUpdate: 3 })
  await after.save([withUnsent(fromEarlierApp, Object.keys(later))], 12)
  expect(await load()).toEqual({ ...changed, lastUpdate: 3 })
})
