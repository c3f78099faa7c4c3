import { expect, test } from 'vitest'
import { KeptText, MyCardData, Note, UserSetting } from '../../shared/records'
import type { Connection } from './connection'
import { databasePlans } from './databases'
import { EarlyRows } from './early-rows'
import { openMemoryDatabases } from './memory'
import { among, Databases } from './store'

/** Databases that answer from early rows only, and fail where SQLite would be needed. */
function openEarly() {
  const rows = {
    learner: new EarlyRows(databasePlans.learner.tables),
    account: new EarlyRows(databasePlans.account.tables),
  }
  const own = (name: string) => rows[name as keyof typeof rows]
  const connection: Connection = {
    open: async () => {},
    async read(name, sql, args) {
      const found = own(name).read(sql, args)
      if (!found) throw new Error('Needs SQLite')
      return found
    },
    async write(name, changes) {
      for (const change of changes) own(name).write(change)
    },
    keep: async () => {},
  }
  return new Databases(connection)
}

test('early rows answer like SQLite, or not at all', async () => {
  const all = [openEarly(), await openMemoryDatabases()]
  const [early, real] = await Promise.all(
    all.map(async ({ learner, account }) => {
      const notes = learner.store(Note)
      const note = (id: string, cardId: string, noteContent = id) =>
        Note.create({ id, appId: '7', cardId, noteContent, userId: 'me' })
      expect(await notes.load()).toEqual([])
      await learner.write(
        notes.saving([note('b', '1'), note('a', '2'), note('c', '3')]),
        learner.store(KeptText).saving([KeptText.create({ id: 'x', content: 'kept' })]),
      )
      await notes.save([note('b', '1', 'AND OR ? (changed)'), note('d', '4')])
      await notes.remove('id = ?', ['c'])
      await learner.store(KeptText).save([KeptText.create({ id: 'draft me 1', content: 'typed' })])
      await learner.store(KeptText).remove('id LIKE ?', ['DRAFT you_%'])
      await account.store(UserSetting).save([UserSetting.create({ userId: 'me', hourPush: 8 })])
      await account.store(UserSetting).save([UserSetting.create({ userId: 'me', hourPush: 9 })])
      return [
        await notes.load(),
        await notes.load('userId = ? AND (appId = ? AND cardId = ?)', ['me', '7', '2']),
        await notes.load('userId = ? AND (true) ORDER BY id', ['me']),
        await notes.load(`appId = ? AND ${among('cardId')}`, ['7', ['1', '9']]),
        await notes.load('cardId = ?', [undefined]),
        await learner.store(KeptText).load('id LIKE ?', ['draft m_ %']),
        await account.store(UserSetting).load(),
        await learner.store(MyCardData).load(`NOT (${among('id')})`, [['1']]),
      ]
    }),
  )
  expect(early).toEqual(real)

  const { learner } = all[0]!
  const notes = learner.store(Note)
  await expect(notes.load('id = ? OR cardId = ?', ['a', '1'])).rejects.toThrow('Needs SQLite')
  await learner.write([{ sql: 'UPDATE Note SET appId = 8', values: [] }])
  await expect(notes.load()).rejects.toThrow('Needs SQLite')
  expect(await learner.store(KeptText).load()).toHaveLength(2)
})
