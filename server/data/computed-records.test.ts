/*
 * Checks the records that the service computes from a learner's answers: the days with due and
 * reviewed cards, and the first results of tests. The tests share one small set of topics and
 * cards, send progress through the service's own calls and compare what comes back. Each uses a
 * learner or guest of its own, so their answers stay apart.
 */
import { expect, test } from 'vitest'
import { addTable } from '../../content/packing/database'
import { Card, CardData, Topic } from '../../shared/records'
import { appId } from '../testing/device'
import { useService } from '../testing/service'

/**
 * An examCardNum above 0 makes this topic a test; topic 47 is created without one. Card 3 is a
 * question of the passage in card 2, so the test's questions are cards 1 and 3.
 */
const part = { id: '46', parentId: '4', appId, examCardNum: 2 }
const { guest, learner } = useService(database => {
  addTable(database, 'Topic', Topic, [Topic.create(part), Topic.create({ id: '47', appId })])
  addTable(database, 'Card', Card, [
    Card.create({ id: '1', parentId: part.id, orderIndex: 1, frontSound: 'a.mp3' }),
    Card.create({ id: '2', parentId: part.id, orderIndex: 2, hasChild: 1 }),
    Card.create({ id: '3', parentId: '2' }),
    Card.create({ id: '4', parentId: '47' }),
  ])
  addTable(database, 'CardData', CardData, [])
})

const dayMs = 86_400_000

test('the days tell what is due and what was reviewed, wherever the learner lives', async () => {
  const ann = await learner('ann-smith')
  const { userId } = ann
  const offset = 9 * 3_600_000
  // Midnight of Tokyo's present date, written as if it were UTC. At 20:00 UTC it is 05:00 of the
  // next day there, so this gives 00:00 UTC of that next day, and `today` becomes 15:00 UTC, the
  // moment that day began in Tokyo.
  const inTokyo = Math.floor((Date.now() + offset) / dayMs) * dayMs
  const today = inTokyo - offset
  const in3 = today + 3 * dayMs
  const in10 = today + 10 * dayMs
  // One millisecond after midnight three days ago, so `before - 1` below is that midnight itself.
  const before = today - 3 * dayMs + 1
  const answered = (cardId: string, answerTimes: number[], reviewDate: number) =>
    ann.progress(cardId, { answerTimes, history: answerTimes.map(() => 1), reviewDate })
  await ann.call('updateCardProgress', {
    records: [
      answered('1', [before, today], in10),
      answered('2', [before], today),
      answered('3', [today], in3),
    ],
  })

  const [year, month, day] = new Date(inTokyo).toISOString().slice(0, 10).split('-')
  // Must equal the id computed for the day, since the stored status is matched by id. Taking the
  // date from `inTokyo` gives Tokyo's date whatever the zone of the machine.
  const id = `${userId}_${appId}_${day}/${month}/${year}`
  await ann.call('updateCardDaily', { id, status: 1 })
  const now = { id, date: today, cardNums: 1, cardNumsStudied: 1, status: 1 }
  // Card 2 is due today, card 3 in three days and card 1 in ten. Today's one review is the second
  // answer to card 1; first answers don't count, so the day of `before` is missing although the
  // range includes it.
  expect(
    await ann.call('getCardDailies', { userId, appId, firstDay: before - 1, lastDay: in10 }),
  ).toMatchObject([now, { date: in3, cardNums: 1 }, { date: in10, cardNums: 1 }])
  expect(await ann.call('getCardDaily', { id })).toMatchObject(now)
  // "today" parses to NaN, which fails the range check on dates.
  expect(await ann.call('getCardDaily', { id: `${userId}_${appId}_today` })).toBeUndefined()
  // The upper end lies beyond what a Date can hold, so this passes only if the range is cut first.
  const all = { userId, appId, firstDay: 0, lastDay: Number.MAX_SAFE_INTEGER }
  expect((await ann.call('getCardDailies', all)).length).toBeGreaterThan(2)
})

test('nobody can take the id of a guest by writing a day for it', async () => {
  const [eve, device] = [await learner('eve-moss'), guest()]
  const { userId } = device
  const day = { id: `${userId}_${appId}_01/01/2026`, status: 1 }
  // Refused or not, the write may end either way; what matters is that the guest can still use the
  // id afterwards.
  await eve.call('updateCardDaily', day).catch(() => {})
  expect(await device.call('getCardDailies', { userId, appId, firstDay: 0, lastDay: 1 })).toEqual(
    [],
  )
})

test('the histories of tests tell how each question was answered the first time', async () => {
  const bob = await learner('bob-moss')
  const { userId } = bob
  const answered = (cardId: string, ...history: number[]) =>
    bob.progress(cardId, { history, answerTimes: history.map((_, at) => at + 1) })
  await bob.call('updateCardProgress', {
    records: [answered('1', 1, 0), answered('2', 1), answered('3', 0, 1), answered('4', 1)],
  })
  // Card 1 has a sound, so the whole test counts as heard. Its first answer was right, giving
  // '11', and that of card 3 was wrong, giving '10'; later answers change nothing. Card 2 is
  // replaced by its question, and card 4 belongs to no test.
  const told = [{ topicId: part.id, answerHistories: ['11', '10'], listeningCorrect: 1 }]
  const since = -1
  const all = await bob.call('getAppScoreHistories', { userId, appId, since })
  expect(all).toMatchObject(told)
  // Nobody can change what follows from the answers.
  await bob.call('updateObjects', { records: [{ ...all[0]!, answerHistories: ['11', '11'] }] })
  expect(await bob.call('getScoreHistories', { userId, parentId: '4', since })).toMatchObject(told)
  expect(await bob.call('getScoreHistories', { userId, parentId: '5', since })).toEqual([])
})
