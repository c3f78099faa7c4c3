import { afterEach, expect, test, vi } from 'vitest'
import { Card, CardProgress } from '../records'
import { boxNumOf, masteryLevel } from './cards'
import {
  afterAnswer,
  boxTopicId,
  hasMoreAnswers,
  latestResults,
  newCardProgress,
  scheduleReview,
  withAllAnswers,
} from './review'
import { newUserSetting } from './settings'

const progressOf = (boxNum: number, gamesPlayed: number[] = [], history: number[] = []) =>
  CardProgress.create({ boxNum, gamesPlayed, history })

test.each([
  { why: 'right', box: 2, played: [3], result: 1, game: 6, to: 3, games: [3, 6] },
  { why: 'right in the same game', box: 2, played: [6], result: 1, game: 6, to: 3, games: [6] },
  { why: 'right in the last step', box: 4, played: [], result: 1, game: 6, to: 5, games: [6] },
  { why: 'right when passed', box: 5, played: [], result: 1, game: 3, to: 5, games: [] },
  { why: 'wrong', box: 3, played: [6, 3, 3], result: 0, game: 3, to: 1, games: [6, 3] },
  { why: 'neither', box: 3, played: [6], result: 2, game: 3, to: 3, games: [6] },
])('an answer that is $why takes box $box to $to', ({ box, played, result, game, to, games }) => {
  const before = progressOf(box, played, [0])
  const after = afterAnswer(before, { result, gameType: game }, 1000)
  expect(after).toMatchObject({
    boxNum: to,
    gamesPlayed: games,
    history: [0, result],
    lastUpdate: 1000,
  })
  expect(before).toMatchObject({ boxNum: box, gamesPlayed: played, history: [0] })
})

test('studying a card teaches the boxes nothing, and adding one leaves no result', () => {
  const before = progressOf(3, [6], [1])
  expect(afterAnswer(before, { result: 1, gameType: 1 })).toBe(before)
  const added = afterAnswer(before, { result: 0, gameType: 3, keepsResult: false })
  expect(added).toMatchObject({ boxNum: 1, history: [1] })
})

/** Results at these times, after earlier ones of which no time is known. */
function answered([early, results, boxNum]: readonly [string, Record<number, number>, number]) {
  const times = Object.keys(results).map(Number)
  return CardProgress.create({
    boxNum,
    history: [...[...early].map(Number), ...Object.values(results)],
    answerTimes: times.length ? [...[...early].map(() => 0), ...times] : [],
    lastUpdate: times.at(-1) ?? 1,
  })
}

test.each([
  {
    what: 'both were right',
    phone: ['', { 10: 1 }, 2],
    tablet: ['', { 20: 1 }, 2],
    all: '11',
    box: 3,
  },
  {
    what: 'the later was wrong',
    phone: ['', { 10: 1, 30: 0 }, 1],
    tablet: ['', { 20: 1 }, 2],
    all: '110',
    box: 1,
  },
  {
    what: 'a wrong one was in between',
    phone: ['1', { 10: 1, 30: 1 }, 4],
    tablet: ['1', { 20: 0 }, 1],
    all: '1101',
    box: 2,
  },
  {
    what: 'one has everything',
    phone: ['11', { 10: 1, 20: 1 }, 5],
    tablet: ['11', { 10: 1 }, 4],
    all: '1111',
    box: 5,
  },
  {
    what: 'one knew no times',
    phone: ['', { 10: 1, 20: 1 }, 3],
    tablet: ['11', { 30: 1 }, 4],
    all: '111',
    box: 4,
  },
  {
    what: 'a new device had none of years',
    phone: ['1', {}, 2],
    tablet: ['', { 30: 1 }, 2],
    apart: true,
    all: '11',
    box: 3,
  },
] as const)(
  'answers on two devices count as on one: $what',
  ({ phone, tablet, all, box, ...rest }) => {
    const [one, other] = [answered(phone), answered(tablet)]
    const apart = 'apart' in rest
    for (const [mine, theirs] of [
      [one, other],
      [other, one],
    ] as const) {
      const joined = withAllAnswers(mine, theirs, newUserSetting('u1', false), apart)
      expect([joined.history.join(''), joined.boxNum]).toEqual([all, box])
      expect(joined.lastUpdate).toBeGreaterThan(Math.max(one.lastUpdate!, other.lastUpdate!))
      for (const before of [one, other]) expect(hasMoreAnswers(before, joined, apart)).toBe(false)
    }
  },
)

test('an answer from a day on which the clock was ahead puts no review off', () => {
  const [today, wrong] = [Date.UTC(2026, 0, 10), Date.UTC(2030, 0, 10)]
  // The service has corrected the time of the change.
  const known = { boxNum: 2, history: [1], answerTimes: [wrong], lastUpdate: today }
  const before = CardProgress.create({ ...known, reviewDate: today })
  const [one, other] = [1, 2].map(hours =>
    afterAnswer(before, { result: 1, gameType: 6 }, today + hours * 3_600_000),
  ) as [CardProgress, CardProgress]
  const joined = withAllAnswers(one, other, newUserSetting('u1', false), false)
  expect(joined.history).toEqual([1, 1, 1])
  expect(joined.reviewDate).toBeLessThan(Date.UTC(2027, 0))
})

test('a review comes after the interval of the box', () => {
  const setting = newUserSetting('u1', false)
  setting.box3Review = 0
  const from = new Date(2026, 0, 1).getTime()
  const due = (boxNum: number) =>
    new Date(scheduleReview(progressOf(boxNum), setting, from).reviewDate)
  expect([1, 2, 3, 4, 5].map(due)).toEqual([2, 4, 11, 51, 101].map(day => new Date(2026, 0, day)))
})

afterEach(() => vi.unstubAllEnvs())

test('summer time moves no review off midnight', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  const from = new Date(2026, 2, 28).getTime()
  const first = scheduleReview(progressOf(2), newUserSetting('u1', false), from)
  expect(new Date(first.reviewDate)).toEqual(new Date(2026, 2, 31, 0, 0))
  const again = scheduleReview(first, newUserSetting('u1', false), new Date(2026, 3, 1).getTime())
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
  expect(masteryLevel(Card.create({ progress: progressOf(1, [], history) }))).toBe(level)
})

test('a card without a record is new', () => {
  expect(masteryLevel(Card.create())).toBe(1)
  expect(boxNumOf(Card.create())).toBe(0)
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
  expect(boxTopicId({ ...progress, realParentId: '-1' })).toBe('1')
})
