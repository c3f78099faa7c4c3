/*
 * Checks how answers become a card's record, and how the records of two devices become one. Small
 * records are built with `answered`, put together with `joined`, and compared by history, box and
 * next review. The box follows from the answers in the order of their times, and the review date
 * from the box, so the order of joining must not matter. The later tests cover the intervals, the
 * levels and results that are shown, and the topic of a box.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { Card, CardProgress } from '../records'
import { GameType } from '../records/codes'
import { boxNumOf, masteryLevel } from './cards'
import {
  answered,
  boxTopicId,
  joined,
  latestResults,
  newCardProgress,
  scheduleReview,
} from './review'
import { newUserSetting } from './settings'

const progressOf = (boxNum: number, gamesPlayed: number[] = [], history: number[] = []) =>
  CardProgress.create({ boxNum, gamesPlayed, history })

const setting = newUserSetting('u1', false)
const dayMs = 86_400_000
/**
 * Nine o'clock, while the reviews below are expected at midnight: they count from the start of the
 * day of the last answer.
 */
const morning = new Date(2026, 0, 1, 9).getTime()

/** The record of a device with these answers: days after the first of January, with 1 for right. */
const answeredOn = (answers: Partial<Record<number, 0 | 1>>, known = CardProgress.create()) =>
  answered(
    known,
    Object.entries(answers).map(([day, right]) => ({
      right: right === 1,
      gameType: GameType.choice,
      time: morning + Number(day) * dayMs,
    })),
    setting,
  )

// Day 0 is the first of January. With right answers on days 1, 2 and 4 and a wrong one on day 3,
// the box goes 2, 3, 1, 2. Box 2 has an interval of 3 days, so the card is due on day 7.
test.each([
  { what: 'both were right', phone: { 1: 1 }, tablet: { 2: 1 }, all: '11', box: 3, due: 12 },
  {
    what: 'the later was wrong',
    phone: { 1: 1, 3: 0 },
    tablet: { 2: 1 },
    all: '110',
    box: 1,
    due: 4,
  },
  {
    what: 'a game was left open for days',
    phone: { 1: 0, 2: 0 },
    tablet: { 3: 1, 4: 1, 5: 1 },
    all: '00111',
    box: 4,
    due: 55,
  },
  {
    what: 'a wrong one was in between',
    phone: { 1: 1, 2: 1, 4: 1 },
    tablet: { 1: 1, 3: 0 },
    all: '1101',
    box: 2,
    due: 7,
  },
  {
    what: 'one has everything',
    phone: { 1: 1, 2: 1 },
    tablet: { 1: 1 },
    all: '11',
    box: 3,
    due: 12,
  },
] as const)('answers on two devices count as on one: $what', ({ phone, tablet, all, box, due }) => {
  const [one, other] = [answeredOn(phone), answeredOn(tablet)]
  // Either record may be the newer one, and both orders must lead to the same box and date.
  for (const [mine, theirs] of [
    [one, other],
    [other, one],
  ] as const) {
    const whole = joined(mine, theirs, setting)
    expect([whole.history.join(''), whole.boxNum]).toEqual([all, box])
    expect(whole.reviewDate).toBe(new Date(2026, 0, 1 + due).getTime())
    for (const before of [one, other]) {
      // Joining again must return the very same object. A copy would get a later `lastUpdate` and
      // look like a change that has to be sent.
      expect(joined(before, whole, setting)).toBe(whole)
      // `whole` is one of the two records itself if that one already has all the answers.
      if (before !== whole) expect(whole.lastUpdate).toBeGreaterThan(before.lastUpdate!)
    }
  }
})

test('a card keeps its first answer and the latest ones, whatever arrives when', () => {
  const days = Array.from({ length: 300 }, (_, day) => answeredOn({ [day]: day === 0 ? 0 : 1 }))
  // The record joined so far is passed as `other`, and the next one as `one`.
  const join = (records: readonly CardProgress[]) =>
    records.reduce((one, other) => joined(other, one, setting))
  const [forwards, backwards] = [join(days), join(days.toReversed())]
  expect(forwards).toMatchObject({ boxNum: 5, reviewDate: backwards.reviewDate })
  expect(forwards.history).toHaveLength(200)
  expect(forwards.answerTimes).toEqual(backwards.answerTimes)
  // The first answer and the latest 199 remain, so days 1 to 100 are gone and day 101 comes
  // second, even if day 0 arrives last.
  expect(forwards.answerTimes.slice(0, 2)).toEqual([morning, morning + 101 * dayMs])
})

test('of a looked-up word, the later review counts until it is answered', () => {
  const [first, second] = [1, 2].map(lastUpdate =>
    CardProgress.create({ lastUpdate, reviewDate: 5 }),
  )
  // Neither record has answers, so `lastUpdate` decides, in both orders.
  expect(joined(first!, second!, setting)).toBe(second)
  expect(joined(second!, first!, setting)).toBe(second)
  const known = answeredOn({ 1: 1 }, first)
  expect(joined(second!, known, setting)).toBe(known)
  // Here `other` lacks the answer, so a new record is made. Its box comes from the history: one
  // right answer leads from box 1 to box 2.
  expect(joined(known, second!, setting)).toMatchObject({ boxNum: 2, history: [1] })
})

test.each([
  { what: 'a right one adds its game', box: 2, played: [3], right: true, game: 6, games: [3, 6] },
  { what: 'each counts once', box: 2, played: [6], right: true, game: 6, games: [6] },
  { what: 'a passed card has enough', box: 5, played: [], right: true, game: 3, games: [] },
  {
    what: 'a wrong one removes it',
    box: 3,
    played: [6, 3, 3],
    right: false,
    game: 3,
    games: [6, 3],
  },
])('a card knows the games with right answers: $what', ({ box, played, right, game, games }) => {
  const before = progressOf(box, played)
  // The box before matters just for the list of games. The new box follows from this one answer.
  const after = answered(before, [{ right, gameType: game, time: 1000 }], setting)
  expect(after).toMatchObject({ gamesPlayed: games, lastResult: right ? 1 : 0, lastUpdate: 1000 })
  // The given record must stay as it was, so the games have to be changed in a copy of the list.
  expect(before.gamesPlayed).toEqual(played)
})

test('a review comes after the interval of the box', () => {
  const usual = { ...setting, box3Review: 0 }
  const from = new Date(2026, 0, 1).getTime()
  const due = (boxNum: number) =>
    new Date(scheduleReview(progressOf(boxNum), usual, from).reviewDate)
  // The intervals are 1, 3, 10, 50 and 100 days. Days beyond 31 run on into later months: 51 is
  // the 20th of February.
  expect([1, 2, 3, 4, 5].map(due)).toEqual([2, 4, 11, 51, 101].map(day => new Date(2026, 0, day)))
})

// Without this, the time zone set in the next test would stay for those after it.
afterEach(() => vi.unstubAllEnvs())

test('summer time moves no review off midnight', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  const from = new Date(2026, 2, 28).getTime()
  const first = scheduleReview(progressOf(2), setting, from)
  // Summer time starts on 29 March here, so adding three times 24 hours would end at one o'clock
  // instead of midnight.
  expect(new Date(first.reviewDate)).toEqual(new Date(2026, 2, 31, 0, 0))
  const again = scheduleReview(first, setting, new Date(2026, 3, 1).getTime())
  // The old date is the one that the first call has set. The box is still 2, so the new one is
  // three days after 1 April.
  expect(again).toMatchObject({
    oldReviewDateString: '31/03/2026',
    newReviewDateString: '04/04/2026',
  })
})

test.each([
  [[], 1],
  [[1], 2],
  [[1, 1, 0, 1, 1], 3],
  [[1, 1, 1, 1, 0], 1],
  [[0, 1, 1, 1, 1], 5],
  [[1, 1, 1, 1, 1, 1], 5],
])('a card with the results %j is at level %i', (history, level) => {
  // The box is 1 in each row, so the level must come from the history. Here it is one more than
  // the number of right answers since the last wrong one, up to 5.
  expect(masteryLevel(Card.create({ progress: progressOf(1, [], history) }))).toBe(level)
})

test('a card without a record is new', () => {
  expect(masteryLevel(Card.create())).toBe(1)
  expect(boxNumOf(Card.create())).toBe(0)
  // A record in box 0 is shown in box 1, which keeps it apart from a card without a record.
  expect(boxNumOf(Card.create({ progress: progressOf(0) }))).toBe(1)
  expect(latestResults()).toHaveLength(5)
})

test('only the last five results show, and fewer leave places free', () => {
  expect(latestResults(progressOf(1, [], [1, 0, 1, 1, 1, 0, 1]))).toEqual([1, 1, 1, 0, 1])
  expect(latestResults(progressOf(1, [], [0]))).toEqual([0, ...Array(4).fill(undefined)])
})

test('the boxes are those of the own topic of a card, or of the studied one when it is unknown', () => {
  const card = Card.create({ id: '7', topicId: '1', parentId: '2' })
  const progress = newCardProgress(card, 'u1', '9')
  expect(progress.id).toBe('9_7_u1')
  expect(boxTopicId(progress)).toBe('2')
  // An id counts as known if it is above 0. With '-1', the topic is `parentId`, which was taken
  // from the card's `topicId`.
  expect(boxTopicId({ ...progress, realParentId: '-1' })).toBe('1')
})
