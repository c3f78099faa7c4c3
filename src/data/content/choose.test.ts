/*
 * Checks which boxes `chooseCards` draws from and in what order. The choice inside a box is
 * random, so the chosen ids are reduced to the name of their kind, and just the counts and the
 * order of these kinds are compared.
 */
import { expect, it } from 'vitest'
import { MyCardData } from '../../../shared/records'
import { chooseCards } from './choose'

/**
 * The index keeps ids apart within a box and the capital letter across the two entries of `boxes`,
 * so `new0` and `New0` are two cards.
 */
const ids = (letter: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${letter}${index}`)

const boxes = [
  MyCardData.create({
    cardBox0: ids('new', 4),
    cardBox1: ids('wrong', 1),
    cardBox2: ids('once', 2),
  }),
  MyCardData.create({
    cardBox0: ids('New', 4),
    cardBox1: ids('Wrong', 1),
    cardBoxm: ids('again', 1),
  }),
]

it.each([
  ['new cards first', 6, false, { new: 6 }],
  ['then those answered wrong', 9, false, { new: 8, wrong: 1 }],
  ['wrong ones first when the learner wants them', 6, true, { wrong: 2, new: 4 }],
  ['each card once, however many are wanted', 50, true, { wrong: 2, new: 8, once: 2, again: 1 }],
  ['all cards without a limit', -1, false, { new: 8, wrong: 2, once: 2, again: 1 }],
])('chooses %s', (_, limit, wrongFirst, expected) => {
  const chosen = chooseCards(boxes, limit, wrongFirst)
  const kinds = chosen.map(id => id.toLowerCase().replace(/\d/, ''))
  const counts = Object.fromEntries(
    [...new Set(kinds)].map(kind => [kind, kinds.filter(each => each === kind).length]),
  )
  expect(new Set(chosen).size).toBe(chosen.length)
  // Object.entries, since the order of the boxes matters too.
  expect(Object.entries(counts)).toEqual(Object.entries(expected))
})
