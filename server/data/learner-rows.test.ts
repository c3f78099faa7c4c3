/*
 * Checks how answers that devices send are joined with those already stored. The first two tests
 * go the whole way, from a device's updateCardProgress to what getCardsProgress returns
 * afterwards. The third calls LearnerRows directly on a database of its own, and reads the table
 * to see which fields a save has left alone.
 */
import { expect, test } from 'vitest'
import { CardProgress } from '../../shared/records'
import { withUnsent } from '../../shared/records/record'
import { refusals } from '../../shared/wire/refusals'
import type { Caller } from '../callers/caller'
import { openStore } from '../store/open-store'
import { createTables } from '../store/tables'
import { emptyDatabase } from '../testing/database'
import { appId } from '../testing/device'
import { useService } from '../testing/service'
import { LearnerRows } from './learner-rows'
import type { Live } from './live'

const { database, learner } = useService()

test('answers from several devices at the same moment are all kept, and none counts twice', async () => {
  const ann = await learner('ann-smith')
  const began = Date.now() - 100_000
  const answer = (at: number) =>
    ann.progress('1', { history: [1], answerTimes: [began + at], lastUpdate: began + at })
  const send = (...records: CardProgress[]) => ann.call('updateCardProgress', { records })
  const changed = (since: number) =>
    ann.call('getCardsProgress', { parentId: '-1', userId: ann.userId, appId, since })
  // Neighbouring calls overlap: the first sends the times 0 and 1, the second 1 and 2, and so on
  // to 19 and 20. So 40 answers are sent, but they have just 21 different times.
  await Promise.all(Array.from({ length: 20 }, (_, at) => send(answer(at), answer(at + 1))))
  const [all] = await changed(-1)
  expect(all!.answerTimes).toEqual(Array.from({ length: 21 }, (_, at) => began + at))
  expect(all!.boxNum).toBe(5)
  // Nothing is new, so no other device has to fetch it.
  const { mark } = ann
  // The copy has a later lastUpdate but no new answer. Joining has to give back the known record
  // itself, since any other object would be saved under a new mark.
  await send(answer(3), CardProgress.copy(all!, { lastUpdate: Date.now() }))
  expect(await changed(mark)).toEqual([])
})

test('an answer from a clock that is far ahead is refused, since it would always be the last', async () => {
  const ben = await learner('ben-smith')
  const time = Date.now() + 2 * 86_400_000
  const records = [ben.progress('1', { history: [0], answerTimes: [time], lastUpdate: time })]
  const refused = expect.objectContaining({ code: refusals.impossible })
  await expect(ben.call('updateCardProgress', { records })).rejects.toEqual(refused)

  // The service's own clock may have been ahead. What is here already keeps no later answer away.
  const known = { history: [0], answerTimes: [Date.now() - 1000], lastUpdate: Date.now() - 1000 }
  await ben.call('updateCardProgress', { records: [ben.progress('1', known)] })
  // The service would refuse this time, so it is written straight into the row that the call above
  // has made.
  const store = openStore(database())
  await store.run(
    'UPDATE CardProgress SET answerTimes = ? WHERE userId = ?',
    `["${time}"]`,
    ben.userId,
  )
  await store.close()
  const answerTimes = [Date.now(), time]
  // The time ahead is sent again along with a new answer. It passes because the stored row already
  // includes it.
  const later = ben.progress('1', { history: [1, 0], answerTimes, lastUpdate: Date.now() })
  await ben.call('updateCardProgress', { records: [later] })
  const asked = { parentId: '-1', userId: ben.userId, appId, since: -1 }
  expect(await ben.call('getCardsProgress', asked)).toMatchObject([{ answerTimes }])
})

test('a new field of a card’s progress stays when an app sends answers that does not know it', async () => {
  const data = await emptyDatabase()
  const store = openStore(data.database)
  const tables = await createTables(store)
  const live = { publish: () => {} } as unknown as Live
  const caller = { signedIn: () => ({ id: 'ann' }) } as unknown as Caller
  const rows = new LearnerRows(store, tables, live)
  const answer = (id: string, time: number, difficultyLevel: number) =>
    CardProgress.create({
      ...{ id, userId: 'ann', history: [1], answerTimes: [time], lastUpdate: time },
      difficultyLevel,
    })
  await rows.save(caller, [answer('1', 5, 3), answer('2', 5, 3)])
  // Card 1 gets an answer from before the stored one (4 against 5), card 2 one from after it (6
  // against 5). So the level has to stay 3 whichever side is newer, and the 0 sent here must not
  // replace it.
  const sent = [answer('1', 4, 0), answer('2', 6, 0)]
  await rows.save(
    caller,
    sent.map(record => withUnsent(record, ['difficultyLevel'])),
  )
  const stored = await tables.cardProgress.select('userId = ? ORDER BY id', 'ann')
  expect(stored.map(card => [card.answerTimes, card.difficultyLevel])).toEqual([
    [[4, 5], 3],
    [[5, 6], 3],
  ])
  await store.close()
  data.remove()
})
