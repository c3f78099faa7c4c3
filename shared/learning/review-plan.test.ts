/*
 * Checks how answers and ends of games add up to the games of a day, and in which order due cards
 * come. Each row of the table is turned into cards and ends, which `countGames` has to match by
 * their times. A second call gets the same answers without the ends and must not count more.
 */
import { expect, test } from 'vitest'
import { Day } from '../basics/day'
import { CardProgress } from '../records'
import { CardType } from '../records/codes'
import { byUrgency, countGames, type GamesPlayed } from './review-plan'
import { newUserSetting } from './settings'
import { newTopicHistory } from './topics'

const midnight = new Date(2026, 2, 9).getTime()
const hourMs = 3_600_000

/** The folders of tests with 25 questions, and with 6. */
const folders = { test: '2', 'short test': '3' }

/** Games as [hours since midnight, the number of questions, of which kind]. */
test.each<[string, [number, number, ('passage' | keyof typeof folders)?][], GamesPlayed]>([
  ['none', [], { today: 0, isTimeForPassage: true }],
  ['one game', [[9, 10]], { today: 1, isTimeForPassage: true }],
  ['one that was left early', [[9, 5]], { today: 0.5, isTimeForPassage: true }],
  ['a longer one', [[9, 25]], { today: 1, isTimeForPassage: true }],
  ['one of yesterday', [[-2, 10]], { today: 0, isTimeForPassage: true }],
  ['a passage', [[9, 4, 'passage']], { today: 1, isTimeForPassage: false }],
  [
    'a passage before one game',
    [
      [8, 4, 'passage'],
      [9, 10],
    ],
    { today: 2, isTimeForPassage: false },
  ],
  [
    'a passage yesterday',
    [
      [-2, 4, 'passage'],
      [8, 10],
      [9, 9],
    ],
    { today: 1.9, isTimeForPassage: true },
  ],
  ['a whole test', [[9, 25, 'test']], { today: 1, isTimeForPassage: false }],
  ['a test that was left early', [[9, 2, 'test']], { today: 0.2, isTimeForPassage: false }],
  ['a whole test that is short', [[9, 6, 'short test']], { today: 1, isTimeForPassage: false }],
  ['half of a short test', [[9, 3, 'short test']], { today: 0.5, isTimeForPassage: false }],
])('the day counts %s', (_, played, expected) => {
  // Each question is a card of its own, as a game counts distinct cards. The answers lie up to a
  // few milliseconds before the end of their game, since an answer belongs to the first end that
  // isn't earlier.
  const cards = played.flatMap(([hour, count, kind], game) =>
    Array.from({ length: count }, (_, at) => ({
      cardId: `${game} ${at}`,
      cardType: kind === 'passage' ? CardType.part : CardType.single,
      answerTimes: [midnight + hour * hourMs - at],
    })),
  )
  const ends = played.map(([hour, , kind]) => {
    // The folder is what marks a test: '1' isn't in `testFolders`, so its games are none.
    const parentId = kind && kind !== 'passage' ? folders[kind] : '1'
    return newTopicHistory('u', parentId, 0, midnight + hour * hourMs)
  })
  const testFolders = new Map([
    [folders.test, 25],
    [folders['short test'], 6],
  ])
  // With a size of 10, 9 questions count 0.9. A test is whole after 10 at most, so 2 of 25 count
  // 0.2, but 3 of 6 count 0.5.
  const counting = { size: 10, testFolders, midnight, since: 0 }
  expect(countGames(cards, ends, counting)).toEqual(expected)
  // From the calendar, there is no end.
  const { today } = countGames(cards, [], counting)
  // Without ends, the answers since midnight form a single game of at most 1: a passage before one
  // game gives 1 instead of 2.
  expect(Math.round(today)).toBeLessThanOrEqual(Math.round(expected.today))
})

test('five days late is urgent after an interval of a day, but not after several weeks', () => {
  const today = Day.start(Date.now())
  // The intervals are 50 days in box 4 and one day in box 1, so the lateness is 5 / 50 = 0.1, then
  // 0, then 5.
  const due = [4, 1, 1].map((boxNum, index) =>
    CardProgress.create({ boxNum, reviewDate: Day.add(today, [-5, 0, -5][index]!) }),
  )
  expect(byUrgency(due, newUserSetting('u', false), today)).toEqual([due[2], due[0], due[1]])
})
