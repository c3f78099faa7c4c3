/*
 * Checks how a card becomes a sentence and how order asks and judges it. The first table tests
 * sentenceOf alone; the others go through order.make, where undefined means that the card doesn't
 * suit this kind.
 */
import { expect, test } from 'vitest'
import { card, deck } from '../../../src/games/testing/fixtures'
import type { Card } from '../../records'
import { order } from './order'
import { sentenceOf } from './sentence'

// In the last row the front is shorter than its hint, so the hint is used. Its answer "$&" must
// stay as it is, though a plain replacement text would turn it into the gap itself.
test.each<[Partial<Card>, string]>([
  [{ frontText: 'I ___ to school', backText: 'go' }, 'I go to school'],
  [{ frontText: 'He is tall.' }, 'He is tall'],
  [{ frontText: 'Where do you ___?', backText: 'live' }, 'Where do you live?'],
  [{ frontText: 'She (often) reads -- books', backText: 'many' }, 'She reads many books'],
  [{ frontText: 'dog', backHint: 'The dog barks at me.', database: 1 }, 'The dog barks at me'],
  [{ frontText: 'Put in', frontHint: 'They . . home', backText: '$&' }, 'They $& home'],
])('the sentence of %j is "%s"', (more, expected) => {
  expect(sentenceOf(card(1, more))).toBe(expected)
})

const game = { ...deck(), cards: [], waiting: [] }
const sentence = { frontText: 'Yesterday I ___ a film.', backText: 'saw' }

test('another order is right when the card names it', () => {
  const question = order.make(card(1, { ...sentence, code: 'I saw a film yesterday.' }), game)!
  // Turns a text into positions. indexOf finds the first place of a word, so this works only while
  // no word occurs twice.
  const judge = (text: string) => {
    const words = question.words.map(word => word.toLowerCase())
    return order.judge(
      question,
      text.split(' ').map(word => words.indexOf(word)),
    )?.right
  }
  expect(judge('yesterday i saw a film')).toBe(true)
  expect(judge('i saw a film yesterday')).toBe(true)
  expect(judge('a film saw i yesterday')).toBe(false)
  // Two of five words are no complete response, so there is no verdict yet.
  expect(judge('i saw')).toBeUndefined()
})

test('what has no one sentence is asked otherwise', () => {
  expect(order.make(card(1, sentence), game)).toBeDefined()
  // A slash, a front of only three words and choices of its own each rule the card out.
  for (const more of [
    { backText: 'saw / watched' },
    { frontText: 'Capital of Peru' },
    { multiChoices: ['x'] },
  ]) {
    expect(order.make(card(1, { ...sentence, ...more }), game)).toBeUndefined()
  }
})
