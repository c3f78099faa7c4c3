/*
 * Checks how buckets gather cards from the boxes of several topics, and in which order.
 */
import { expect, test } from 'vitest'
import { MyCardData } from '../records'
import { cardIdsIn, countBuckets } from './buckets'

test('cards stand in the order of their topic, whatever box they are in', () => {
  // Card 1 is in no box, so it is missing from the result although its topic lists it.
  const boxes = [
    MyCardData.create({ allCardIds: ['1', '2', '3'], cardBox0: ['3'], cardBox1: ['2'] }),
    MyCardData.create({ allCardIds: ['4', '5'], cardBox0: ['5'], cardBoxn: ['4'] }),
  ]
  expect(cardIdsIn('all', boxes)).toEqual(['2', '3', '4', '5'])
})

test('a card is counted once, wherever it is listed', () => {
  // Card 4 is passed in both records. Without `allCardIds`, the order is that in which cards are
  // found.
  const boxes = [
    MyCardData.create({ cardBox0: ['1'], cardBox1: ['2'], cardBox4: ['3'], cardBoxn: ['4', '5'] }),
    MyCardData.create({ cardBox2: ['6'], cardBoxn: ['4'], cardBoxm: ['7'], cardBookmarks: ['1'] }),
  ]
  expect(cardIdsIn('passed', boxes)).toEqual(['3', '4', '5', '7'])
  expect(countBuckets(boxes)).toEqual({
    all: 7,
    wrong: 1,
    once: 1,
    twice: 0,
    passed: 4,
    bookmarks: 1,
    ignored: 0,
  })
})
