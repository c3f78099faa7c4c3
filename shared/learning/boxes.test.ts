/*
 * Follows cards through the lists of a topic's record. Each step takes a record and returns the
 * next, so the tests chain calls and look up with `placesOf` where a card ended up. The later
 * tests cover which cards count as new and how rounds of review begin.
 */
import { describe, expect, test } from 'vitest'
import { MyCardData } from '../records'
import {
  newBoxes,
  putInBox,
  sortIntoBoxes,
  toggleBookmark,
  toggleIgnored,
  withTopicCards,
} from './boxes'

const allCardIds = ['1', '2', '3', '4', '5']
const boxes = (lists: Partial<MyCardData>) => MyCardData.create({ allCardIds, ...lists })

/** The lists that contain the card. */
const placesOf = (record: MyCardData, cardId: string) =>
  Object.entries(record)
    .filter(([name, ids]) => name !== 'allCardIds' && Array.isArray(ids) && ids.includes(cardId))
    .map(([name]) => name)

describe('a card', () => {
  // Card 5 is in no list, and 99 lies in box 2 although `allCardIds` lacks it.
  const start = boxes({
    cardBox0: ['1'],
    cardBox2: ['2', '99'],
    cardBoxm: ['3'],
    cardIgnores: ['4'],
    cardBookmarks: ['2'],
  })

  // Box 5 is the last index of `boxFields`, which is `cardBoxn`. Index 6 has no field, so the card
  // leaves its old box and enters none.
  test.each([
    { why: 'moves', card: '1', box: 1, to: ['cardBox1'] },
    { why: 'keeps its bookmark', card: '2', box: 3, to: ['cardBookmarks', 'cardBox3'] },
    { why: 'leaves the review list', card: '3', box: 2, to: ['cardBox2'] },
    { why: 'passes', card: '1', box: 5, to: ['cardBoxn'] },
    { why: 'stays ignored', card: '4', box: 2, to: ['cardIgnores'] },
    { why: 'joins the boxes', card: '5', box: 2, to: ['cardBox2'] },
    { why: 'that is gone leaves the boxes', card: '99', box: 3, to: [] },
    { why: 'has no place in box 6', card: '1', box: 6, to: [] },
  ])('$why: $card into box $box', ({ card, box, to }) => {
    expect(placesOf(putInBox(start, card, box), card)).toEqual(to)
  })

  test('that is ignored comes back to its box with a bookmark', () => {
    // An ignored card is in no box, so the caller has to pass the number of the box it returns to.
    expect(placesOf(toggleBookmark(start, '4', 3), '4')).toEqual(['cardBookmarks', 'cardBox3'])
    expect(placesOf(toggleBookmark(start, '2', 2), '2')).toEqual(['cardBox2'])
  })

  test('loses box and bookmark when it is ignored, and gets its box back', () => {
    const ignored = toggleIgnored(start, '2', 2)
    expect(placesOf(ignored, '2')).toEqual(['cardIgnores'])
    expect(placesOf(toggleIgnored(ignored, '2', 2), '2')).toEqual(['cardBox2'])
    // The earlier record must stay as it was, although `toggleIgnored` pushes into a list of its
    // copy.
    expect(placesOf(start, '2')).toEqual(['cardBookmarks', 'cardBox2'])
  })
})

test('cards that are in no list are new', () => {
  const stored = newBoxes('u1', '8', '9')
  stored.cardBox1 = ['2']
  stored.cardIgnores = ['3']
  expect(withTopicCards(stored, allCardIds).cardBox0).toEqual(['1', '4', '5'])
})

test('passed cards come up for review when nothing else is left, round after round', () => {
  // Boxes 3 and 4 don't hold up a round: with boxes 0 to 2 and `cardBoxm` empty, the passed cards
  // 1 and 2 move to `cardBoxm`.
  const passed = boxes({ cardBoxn: ['1', '2'], cardBox4: ['3', '4', '5'] })
  const review = withTopicCards(passed, allCardIds)
  expect(review).toMatchObject({ cardBoxm: ['1', '2'], cardBoxn: [] })
  const oneAnswered = putInBox(review, '1', 5)
  // The current round continues with the remaining cards; the next one starts with all of them.
  const learnt = new Map(allCardIds.map(id => [id, { boxNum: 5 }]))
  // Card 2 is still in `cardBoxm` and stays there, which keeps a new round from starting. Card 1
  // has left it and is sorted into `cardBoxn`.
  const rest = sortIntoBoxes(oneAnswered, ['1', '2'], learnt)
  expect(rest).toMatchObject({ cardBoxm: ['2'], cardBoxn: ['1'] })
  expect(sortIntoBoxes(putInBox(rest, '2', 5), ['1', '2'], learnt)).toMatchObject({
    cardBoxm: ['1', '2'],
    cardBoxn: [],
  })
})
