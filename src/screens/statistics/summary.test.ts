/*
 * Checks the path from stored records to the lists on the screen: summing up, leaving out removed
 * cards, and drawing a game. The records are made in place, so no stored data is needed.
 */
import { expect, it } from 'vitest'
import { CardUserStatistic, MyCardData } from '../../../shared/records'
import { contentIdsIn, percentOf, pickCards, summarise, withoutMissing } from './summary'

it('sums up all topics, and lists each question by its last answer', () => {
  const summary = summarise(
    [
      CardUserStatistic.create({ answerNum: 5, correctNum: 3, incorrectNum: 2 }),
      CardUserStatistic.create({ answerNum: 3, correctNum: 1, incorrectNum: 2 }),
    ],
    {
      right: [[2, ['1', '2', '5']]],
      wrong: [
        [1, ['1']],
        [2, ['3']],
      ],
      hasPassages: false,
    },
    [
      MyCardData.create({ database: 2, cardBookmarks: ['3', '4'], cardIgnores: ['5'] }),
      MyCardData.create({ database: 2, cardBookmarks: ['3'] }),
      MyCardData.create({ database: 0, cardBookmarks: ['6'] }),
    ],
  )
  // Question 5 was answered correctly but is missing here, because the first mark ignores it.
  const right = [
    [2, '1'],
    [2, '2'],
  ]
  // Id 1 is also in `right`, but from database 2. Both stay, since a question is known by database
  // and id together.
  const wrong = [
    [1, '1'],
    [2, '3'],
  ]
  expect(summary).toEqual({
    answers: 8,
    corrects: 4,
    incorrects: 4,
    right,
    wrong,
    all: [...right, ...wrong],
    bookmarks: [
      [2, '3'],
      [2, '4'],
    ],
    ignored: [[2, '5']],
    hasPassages: false,
  })
})

it('lists no cards that newer content has removed, but counts the answers to them', () => {
  const statistic = CardUserStatistic.create({ answerNum: 3, correctNum: 3 })
  const last = {
    right: [
      [2, ['1', 'gone']],
      [3, ['gone']],
    ] as const,
    wrong: [],
    hasPassages: false,
  }
  const marks = MyCardData.create({ database: 2, cardBookmarks: ['1', 'gone'] })
  const all = summarise([statistic], last, [marks])
  expect(contentIdsIn(all)).toEqual(['1', 'gone'])
  // `gone` exists in databases 2 and 3, and just the one in 2, the content, is dropped. The 3
  // answers remain.
  const { answers, bookmarks, right } = withoutMissing(all, new Set(['gone']))
  expect({ answers, bookmarks, right }).toEqual({
    answers: 3,
    bookmarks: [[2, '1']],
    // Own cards may have any id.
    right: [
      [2, '1'],
      [3, 'gone'],
    ],
  })
})

it('draws a game from a list, and rounds shares down', () => {
  const list = Array.from({ length: 25 }, (_, id) => [2, String(id)] as const)
  // A fixed random value makes the draw repeatable. The set shows that no card is drawn twice.
  const drawn = pickCards(list, 10, () => 0.99).get(2)!
  expect(new Set(drawn).size).toBe(10)
  // A count of 0 skips the draw and keeps all 25 cards.
  expect(pickCards(list, 0).get(2)).toHaveLength(25)
  expect([percentOf(30, 40), percentOf(1, 3), percentOf(0, 0)]).toEqual([75, 33, 0])
})
