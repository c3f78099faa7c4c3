/*
 * Compares the two ways in which `learnt` finds its cards: one by one by id for up to 1000 ids,
 * and through a single query over all progress beyond that.
 */
import { expect, test } from 'vitest'
import { newCardProgress } from '../../../shared/learning/review'
import { Card, CardProgress } from '../../../shared/records'
import { CardType } from '../../../shared/records/codes'
import { beginAsGuest } from '../../core/session'
import { openMemoryDatabases } from '../../storage/memory'
import { useDatabases } from '../sync/databases'
import { learner } from './learner'

test('what is learnt of a few cards is also found among thousands', async () => {
  const databases = await openMemoryDatabases()
  useDatabases(databases)
  beginAsGuest('guest')
  const { owner, progress } = learner()
  const ids = Array.from({ length: 2000 }, (_, index) => String(index))
  await progress.save(
    ...ids.slice(0, 20).map((id, index) =>
      CardProgress.copy(newCardProgress(Card.create({ id }), owner.userId, owner.appId), {
        boxNum: index % 7,
        cardType: index < 3 ? CardType.passage : CardType.single,
        progress: index < 3 ? 50 : 0,
      }),
    ),
  )
  const few = await progress.learnt(ids.slice(0, 30))
  expect(few.size).toBe(20)
  // The long list comes back grouped by box, hence the sorting. It also counts box 6 as the last
  // one, where the short list keeps 6, so both are capped at 5.
  const byId = (learnt: typeof few) =>
    [...learnt]
      .sort(([a], [b]) => Number(a) - Number(b))
      .map(([id, one]) => [id, { ...one, boxNum: Math.min(one.boxNum, 5) }])
  expect(byId(await progress.learnt(ids))).toEqual(byId(few))
  // These 1995 ids still take the long way, which must drop cards 0 to 4.
  expect((await progress.learnt(ids.slice(5))).size).toBe(15)
})
