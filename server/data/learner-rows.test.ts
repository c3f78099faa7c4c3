import { expect, test } from 'vitest'
import { hasMoreAnswers } from '../../shared/learning/review'
import type { CardProgress } from '../../shared/records'
import { withUnsent } from '../../shared/records/record'
import { Caller } from '../callers/caller'
import { openContext } from '../requests/open-context'
import { appId } from '../testing/device'
import { useService } from '../testing/service'

const { database, learner } = useService()

test('answers from an app that stores no times keep the time at which they came', async () => {
  const ann = await learner('ann-smith')
  const settings = { database: database(), appFolder: '/nowhere', uploadFolder: '/nowhere' }
  const { learnerRows, live, store } = await openContext(settings)
  const caller = await Caller.of(store, { session: ann.session, address: '::1' })
  const began = Date.now() - 1000
  const times = [10, 20, 30, 40].map(ms => began + ms)
  const answered = (history: number[], more: Partial<CardProgress> = {}) =>
    ann.progress('1', { history, lastUpdate: times[history.length - 1], ...more })
  async function save(progress: CardProgress) {
    await store.write(() => learnerRows.save(caller, [progress]))
    const args = { userId: ann.userId, cardIds: ['1'], appId }
    return (await ann.call('getProgressOfCards', args))[0]!
  }
  const onPhone = (history: number[], more?: Partial<CardProgress>) =>
    save(withUnsent(answered(history, more), ['answerTimes']))

  expect(await onPhone([1])).toMatchObject({ answerTimes: [] })
  await save(answered([1, 1], { answerTimes: [0, times[1]!] }))
  const third = await onPhone([1, 1, 1])
  const fourth = await onPhone([1, 1, 1, 0])
  // Otherwise, a device that knows the third answer would take it for another one than the service's.
  expect(hasMoreAnswers(third, fourth, false)).toBe(false)
  expect(fourth.answerTimes).toEqual([0, ...times.slice(1)])
  const planned = await onPhone([1, 1, 1, 0], { lastUpdate: times[3]! + 1, reviewDate: 7 })
  expect(planned).toMatchObject({ reviewDate: 7, answerTimes: fourth.answerTimes })
  // Earlier versions end the reviews of a question that the content no longer has.
  const ended = await onPhone([1, 1, 1, 0], { lastUpdate: times[3]! + 30, reviewDate: 0 })
  expect(ended).toMatchObject({ reviewDate: 0, answerTimes: fourth.answerTimes })
  // The phone had given another answer before it heard of the fourth.
  const apart = await onPhone([1, 1, 1, 1], { lastUpdate: times[3]! + 50 })
  expect(apart.answerTimes).toEqual([0, times[1], times[2], times[3]! + 50])

  await live.close()
  await store.close()
})
