/*
 * Draws many seeded statements about one card and checks that the false ones show only answers
 * that are wrong for it.
 */
import { expect, test } from 'vitest'
import { card, deck, seeded } from '../../../src/games/testing/fixtures'
import type { Card } from '../../records'
import { statement } from './statement'

/** The wrong answers that appear in a large number of statements about the card. */
function wrongAnswers(one: Card, lenders: Card[]) {
  const game = { ...deck(lenders, seeded()), cards: [], waiting: [] }
  const made = Array.from({ length: 50 }, () => statement.make(one, game))
  if (!made[0]) return undefined
  // Both true and false statements must turn up, or the list below could be empty by chance.
  expect(new Set(made.map(question => question!.isTrue)).size).toBe(2)
  return [...new Set(made.flatMap(each => (each!.isTrue ? [] : each!.shown.text)))].sort()
}

test('a false statement gives an answer that is truly wrong', () => {
  const lenders = [
    card(1),
    card(2, { backText: 'ANSWER 1' }),
    card(3, { frontText: 'Question 1' }),
    card(4),
  ]
  // Card 2 differs from the right answer only in case, and card 3 asks the same question, so only
  // card 4 can lend.
  expect(wrongAnswers(card(1), lenders)).toEqual(['answer 4'])
  expect(wrongAnswers(card(1, { multiChoices: ['x', 'y'] }), lenders)).toEqual(['x', 'y'])
  expect(wrongAnswers(card(1), lenders.slice(0, 3))).toBeUndefined()
})
