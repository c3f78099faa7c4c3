/*
 * Checks the limits for typed answers: at most three words, no slash and not blank.
 */
import { expect, test } from 'vitest'
import { Card } from '../records'
import { isShortAnswer } from './study'

test.each([
  ['in two words', true],
  ['either/or', false],
  ['a b c d', false],
  ['  ', false],
])('"%s" is short enough to be spelled: %s', (backText, expected) => {
  expect(isShortAnswer(Card.create({ backText }), false)).toBe(expected)
})
