/*
 * Runs the same saves, removals and lookups on the early rows and on a database in memory, and
 * expects equal answers in equal order. Afterwards it checks that the early rows refuse what they
 * can't answer, instead of guessing.
 */
import { expect, test } from 'vitest'
import { CardProgress, KeptText, MyCardData, Note, UserSetting } from '../../shared/records'
import { CardType } from '../../shared/records/codes'
import { openMemoryDatabases } from './memory'
import { among } from './store'
import { openEarly } from './testing/early'

test('early rows answer like SQLite, or not at all', async () => {
  const all = [openEarly(), await openMemoryDatabases()]
  const [early, real] = await Promise.all(
    all.map(async ({ learner, account }) => {
      const notes = learner.store(Note)
      const note = (id: string, cardId: string, noteContent = id) =>
        Note.create({ id, appId: '7', cardId, noteContent, userId: 'me' })
      // A table that was never written counts as empty. That is also why the last lookup below
      // gets an answer, though `testOf` can't read its `NOT`.
      expect(await notes.load()).toEqual([])
      await learner.write(
        notes.saving([note('b', '1'), note('a', '2'), note('c', '3')]),
        learner.store(KeptText).saving([KeptText.create({ id: 'x', content: 'kept' })]),
      )
      // The replaced note moves behind the others, so the order becomes a, c, b, d. Its content
      // looks like SQL, but is passed as a value and mustn't affect the parsing.
      await notes.save([note('b', '1', 'AND OR ? (changed)'), note('d', '4')])
      await notes.remove('id = ?', ['c'])
      await learner.store(KeptText).save([KeptText.create({ id: 'draft me 1', content: 'typed' })])
      // Matches nothing, so the draft stays.
      await learner.store(KeptText).remove('id LIKE ?', ['DRAFT you_%'])
      const { part, single } = CardType
      const answered = [part, single].map(cardType =>
        CardProgress.create({ id: `${cardType}`, cardType, realParentId: '1' }),
      )
      await learner.store(CardProgress).save(answered)
      await account.store(UserSetting).save([UserSetting.create({ userId: 'me', hourPush: 8 })])
      await account.store(UserSetting).save([UserSetting.create({ userId: 'me', hourPush: 9 })])
      return [
        await notes.load(),
        await notes.load('userId = ? AND (appId = ? AND cardId = ?)', ['me', '7', '2']),
        await notes.load('userId = ? AND (true) ORDER BY id', ['me']),
        await notes.load(`appId = ? AND ${among('cardId')}`, ['7', ['1', '9']]),
        await notes.load('cardId = ?', [undefined]),
        await learner.store(KeptText).load('id LIKE ?', ['draft m_ %']),
        await learner
          .store(CardProgress)
          .load(`cardType = ${part} AND ${among('realParentId')}`, [['1']]),
        await account.store(UserSetting).load(),
        await learner.store(MyCardData).load(`NOT (${among('id')})`, [['1']]),
      ]
    }),
  )
  expect(early).toEqual(real)

  const { learner } = all[0]!
  const notes = learner.store(Note)
  // Splitting at `AND` leaves this `OR` condition in one piece that `testOf` doesn't recognise.
  await expect(notes.load('id = ? OR cardId = ?', ['a', '1'])).rejects.toThrow('Needs SQLite')
  // `after` doesn't understand an `UPDATE`, so the table `Note` becomes undefined, and even a
  // plain load is refused from then on. Other tables still answer.
  await learner.write([{ sql: 'UPDATE Note SET appId = 8', values: [] }])
  await expect(notes.load()).rejects.toThrow('Needs SQLite')
  expect(await learner.store(KeptText).load()).toHaveLength(2)
})
