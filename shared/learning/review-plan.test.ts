import { expect, test } from 'vitest'
import { Day } from '../basics/day'
import { CardProgress } from '../records'
import { CardType } from '../records/codes'
import { byUrgency, countGames, type GamesPlayed } from './review-plan'
import { newUserSetting } from './settings'

const midnight = new Date(2026, 2, 9).getTime()
const hourMs = 3_600_000

/** The folders of tests with 25 questions, and with 6. */
const folders = { test: '2', 'short test': '3' }

type Kind = 'reviews' | 'pairs' | 'text' | keyof typeof folders

/** Games as [hours since midnight, the number of questions, of which kind]. Reviews are from the calendar. */
test.each<[string, [number, number, Kind?][], GamesPlayed]>([
  ['none', [], { today: 0, isTimeForText: true }],
  ['one game', [[9, 10]], { today: 1, isTimeForText: true }],
  ['one that was left early', [[9, 5]], { today: 0.5, isTimeForText: true }],
  ['a longer one', [[9, 25]], { today: 1, isTimeForText: true }],
  ['one of yesterday', [[-2, 10]], { today: 0, isTimeForText: true }],
  ['a text', [[9, 4, 'text']], { today: 1, isTimeForText: false }],
  [
    'a text before one game',
    [
      [8, 4, 'text'],
      [9, 10],
    ],
    { today: 2, isTimeForText: false },
  ],
  [
    'a text yesterday',
    [
      [-2, 4, 'text'],
      [8, 10],
      [9, 9],
    ],
    { today: 1.9, isTimeForText: true },
  ],
  ['a whole test', [[9, 25, 'test']], { today: 1, isTimeForText: false }],
  ['a test that was left early', [[9, 2, 'test']], { today: 0.2, isTimeForText: false }],
  ['a whole test that is short', [[9, 6, 'short test']], { today: 1, isTimeForText: false }],
  ['half of a short test', [[9, 3, 'short test']], { today: 0.5, isTimeForText: false }],
  [
    'reviews by their questions',
    [
      [7, 10, 'reviews'],
      [8, 10, 'reviews'],
      [9, 10, 'reviews'],
      [10, 1, 'reviews'],
    ],
    { today: 3.1, isTimeForText: true },
  ],
  [
    'reviews and a game with pairs',
    [
      [8, 10, 'reviews'],
      [9, 20, 'pairs'],
    ],
    { today: 2, isTimeForText: true },
  ],
  [
    'reviews and a text',
    [
      [8, 10, 'reviews'],
      [9, 4, 'text'],
    ],
    { today: 2, isTimeForText: false },
  ],
  [
    'reviews and a game that was left early',
    [
      [8, 10, 'reviews'],
      [9, 10, 'reviews'],
      [10, 2],
    ],
    { today: 2.2, isTimeForText: true },
  ],
  [
    'reviews and a test that was left early',
    [
      [8, 10, 'reviews'],
      [9, 2, 'test'],
    ],
    { today: 1.2, isTimeForText: false },
  ],
])('the day counts %s', (_, played, expected) => {
  const cards = played.flatMap(([hour, count, kind], game) =>
    Array.from({ length: count }, (_, at) => ({
      cardId: `${game} ${at}`,
      parentId: `${game}`,
      cardType: kind === 'text' ? CardType.part : CardType.single,
      answerTimes: [
        ...(kind === 'reviews' || kind === 'pairs' ? [1] : []),
        midnight + hour * hourMs - (kind === 'pairs' ? at >> 1 : at),
      ],
    })),
  )
  const ends = played.flatMap(([hour, , kind]) => {
    const parentId = kind && kind in folders ? folders[kind as keyof typeof folders] : '1'
    return kind === 'reviews' ? [] : { lastUpdate: midnight + hour * hourMs, parentId }
  })
  const tests = new Map([
    [folders.test, 25],
    [folders['short test'], 6],
  ])
  const isExam = played.some(([, , kind]) => kind && kind in folders)
  const testFolders = isExam ? tests : new Map()
  const counting = { size: 10, testFolders, midnight, since: 2 }
  expect(countGames(cards, ends, counting)).toEqual(expected)
})

test.each([
  ['were reviewed before', 25, hourMs, 3.5],
  ['were wrong and come again in the same game', 5, 5, 0.5],
])('the day counts questions of a test that %s', (_, count, laterMs, expected) => {
  const cards = Array.from({ length: count }, (_, at) => ({
    parentId: 'test',
    cardType: CardType.single,
    answerTimes: [1, midnight + at, midnight + laterMs + at],
  }))
  const ends = [{ lastUpdate: midnight + laterMs + count - 1, parentId: folders.test }]
  const counting = { size: 10, testFolders: new Map([[folders.test, 25]]), midnight, since: 2 }
  expect(countGames(cards, ends, counting).today).toBe(expected)
})

test('five days late is urgent after an interval of a day, but not after several weeks', () => {
  const today = Day.start(Date.now())
  const due = [4, 1, 1].map((boxNum, index) =>
    CardProgress.create({ boxNum, reviewDate: Day.add(today, [-5, 0, -5][index]!) }),
  )
  expect(byUrgency(due, newUserSetting('u', false), today)).toEqual([due[2], due[0], due[1]])
})
