import { expect, test } from 'vitest'
import { CardProgress } from '../../shared/records'
import { refusals } from '../../shared/wire/refusals'
import { appId } from '../testing/device'
import { useService } from '../testing/service'

const { learner } = useService()

test('answers from several devices at the same moment are all kept, and none counts twice', async () => {
  const ann = await learner('ann-smith')
  const began = Date.now() - 100_000
  const answer = (at: number) =>
    ann.progress('1', { history: [1], answerTimes: [began + at], lastUpdate: began + at })
  const send = (...records: CardProgress[]) => ann.call('updateCardProgress', { records })
  const changed = (since: number) =>
    ann.call('getCardsProgress', { parentId: '-1', userId: ann.userId, appId, since })
  await Promise.all(Array.from({ length: 20 }, (_, at) => send(answer(at), answer(at + 1))))
  const [all] = await changed(-1)
  expect(all!.answerTimes).toEqual(Array.from({ length: 21 }, (_, at) => began + at))
  expect(all!.boxNum).toBe(5)
  // Nothing is new, so no other device has to fetch it.
  const { mark } = ann
  await send(answer(3), CardProgress.copy(all!, { lastUpdate: Date.now() }))
  expect(await changed(mark)).toEqual([])
})

test('an answer from a clock that is far ahead is refused, since it would always be the last', async () => {
  const ben = await learner('ben-smith')
  const time = Date.now() + 2 * 86_400_000
  const records = [ben.progress('1', { history: [0], answerTimes: [time], lastUpdate: time })]
  const refused = expect.objectContaining({ code: refusals.impossible })
  await expect(ben.call('updateCardProgress', { records })).rejects.toEqual(refused)
})
