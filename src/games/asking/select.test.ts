/*
 * Checks how cards are chosen and ordered by their box, where 0 stands for cards never answered.
 * Cards are built from a count for each box, and the results are turned back into box numbers or
 * ids to compare them.
 */
import { describe, expect, test } from 'vitest'
import { boxNumOf } from '../../../shared/learning/cards'
import { card, seeded } from '../testing/fixtures'
import { interleaveTopics, orderForGame, pickByBoxes } from './select'

/** Cards with this number in each box; the first number is for cards that were never answered. */
const cardsInBoxes = (...counts: number[]) =>
  counts.flatMap((count, box) =>
    Array.from({ length: count }, (_, index) => card(box * 100 + index, {}, box || undefined)),
  )

describe('picking by boxes', () => {
  // Both lists are indexed by box. In the fourth row, box 1 has one card instead of the three it
  // gives in the first row, so box 2 gives 3 + 2 = 5.
  test.each([
    ['a share of every box', [0, 20, 20, 20, 20, 20], 10, [0, 3, 3, 3, 1, 0]],
    ['a small game', [0, 9, 9, 9, 9, 9], 7, [0, 3, 2, 2, 0, 0]],
    ['empty boxes are filled from the top', [10, 0, 0, 0, 0, 20], 10, [3, 0, 0, 0, 0, 7]],
    ['what a box lacks goes to the next', [0, 1, 20, 20, 20, 0], 10, [0, 1, 5, 3, 1, 0]],
    ['no more than there are', [2, 1, 0, 0, 0, 1], 10, [2, 1, 0, 0, 0, 1]],
  ])('%s', (_, boxes, count, expected) => {
    const picked = pickByBoxes(cardsInBoxes(...boxes), count, false, seeded())
    expect(boxes.map((_, box) => picked.filter(one => boxNumOf(one) === box).length)).toEqual(
      expected,
    )
    expect(new Set(picked).size).toBe(picked.length)
  })
})

test('a game asks new cards first, or wrong ones when the learner wants that', () => {
  // Boxes 2 and 3 stand first in the input, so returning it unsorted would fail.
  const cards = [...cardsInBoxes(0, 0, 1, 1), ...cardsInBoxes(2, 2)]
  const boxes = (wrongFirst: boolean) => orderForGame(cards, wrongFirst, seeded()).map(boxNumOf)
  expect(boxes(false)).toEqual([0, 0, 1, 1, 2, 3])
  expect(boxes(true)).toEqual([1, 1, 0, 0, 2, 3])
})

test('topics are interleaved inside a box', () => {
  const of = (id: number, topicId: string, box: number) => card(id, { topicId }, box)
  // Box 1 holds 2 and 3 of topic a and 4 of topic b, which alternate as 2, 4, 3. Box 2 follows
  // with 1 and 5, although card 1 came first.
  const cards = [of(1, 'a', 2), of(2, 'a', 1), of(3, 'a', 1), of(4, 'b', 1), of(5, 'b', 2)]
  expect(interleaveTopics(cards).map(one => one.id)).toEqual(['2', '4', '3', '1', '5'])
})
