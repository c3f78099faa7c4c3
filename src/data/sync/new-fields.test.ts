/*
 * Checks that a device whose tables lack a field gets its values again from the server. A phone
 * fills an account with various records and a tablet fetches them; then, table by table, a filled
 * column is dropped from the tablet's databases and the app is opened anew on the same storage.
 * The rounds share these databases, so each starts from what the one before has left.
 */
import type { Database } from '@sqlite.org/sqlite-wasm'
import { expect, test, vi } from 'vitest'
import { Card, UserSetting } from '../../../shared/records'
import { databasePlans } from '../../storage/databases'
import { form, openDevice } from '../testing/device'
import { useRestorableService } from '../testing/restorable-service'

/** Each device loads the whole app, which is slow when many tests run at once. */
vi.setConfig({ testTimeout: 600_000 })

const { address } = useRestorableService()

/** These tables are never fetched as a whole. */
const others = ['UserInfo', 'UserSocial', 'Waiting', 'Sent', 'KnownMark', 'Kept']

/** Fields that no table could do without. */
const old = [
  ...['id', 'appId', 'userId', 'parentId', 'topicId', 'cardId'],
  ...['lastUpdate', 'reviewDate', 'answerTimes'],
]

/** The last column of a table in which something was stored. */
function latestColumn(file: Database, table: string) {
  const columns = file.selectValues(`SELECT name FROM pragma_table_info('${table}')`)
  // Values like an empty list, 0 or 1 don't count as filled, since a column holding nothing else
  // could look right through defaults alone.
  const filled = (column: string) =>
    `SELECT 1 FROM ${table} WHERE coalesce(${column}, '') NOT IN ('', '[]', '{}', '0', '-1', 0, 1, -1)`
  return columns.map(String).findLast(name => !old.includes(name) && file.selectValue(filled(name)))
}

test('a new field of any record arrives on devices that had fetched it without', async () => {
  const phone = await openDevice(address())
  phone.goOnline(true)
  await phone.signUp(form)
  await phone.play({ 0: 1, 1: 0 }, Date.now() - 20 * 86_400_000)
  await phone.play({ 0: 1 })
  await phone.mark(2, 'bookmarked')
  await phone.addCard(await phone.createTopic('Animals'), Card.create({ frontText: 'cat' }))
  const { settings } = phone.learner()
  await settings.save(UserSetting.create({ hourPush: 7 }))
  await phone.learner().synchronise()
  await phone.rest()
  const tablet = await openDevice(address())
  tablet.goOnline(true)
  await tablet.signIn(form.account, form.password)
  await tablet.learner().synchronise()
  await tablet.rest()

  const met: string[] = []
  for (const name of ['learner', 'account'] as const) {
    const { file, tables } = databasePlans[name]
    const database = tablet.storage.files.get(file)!
    for (const table of Object.keys(tables)) {
      const column = others.includes(table) ? undefined : latestColumn(database, table)
      // Skips tables in which no suitable column holds a value.
      if (!column) continue
      const read = () => database.selectValues(`SELECT ${column} FROM ${table} ORDER BY 1`)
      // Read before the column is dropped, to compare with what comes back.
      const values = read()
      // As the version left it that didn't know the field.
      database.exec(`ALTER TABLE ${table} DROP COLUMN ${column}; DROP TABLE LatestVersion;
        PRAGMA application_id = 1`)
      const { goOnline, learner, rest } = await openDevice(address(), tablet.storage)
      goOnline(true)
      await learner().synchronise()
      await rest()
      expect(read(), `${table}.${column}`).toEqual(values)
      met.push(table)
    }
  }
  // Makes sure that the loop didn't pass merely by skipping these tables.
  expect(met).toEqual(expect.arrayContaining(['Card', 'CardProgress', 'UserSetting']))
})
