import { expect, test } from 'vitest'
import { EditionConfig } from '../edition'
import { Card } from '../records'
import { gameTypeFor, isShortAnswer } from './study'

const { appId } = EditionConfig

test.each([
  ['a type of its level', 3, [4, 17], [4]],
  ['any allowed type when none fits', 3, [17, 18], [17, 18]],
  ['any allowed type once it is known well', 5, [4, 18], [4, 18]],
])('a card gets %s', (_, level, allowed, expected) => {
  const given = [0, 0.35, 0.7, 0.99].map(value => gameTypeFor(level, allowed, () => value))
  expect(new Set(given)).toEqual(new Set(expected))
})

test.each([
  ['in two words', true],
  ['either/or', false],
  ['a b c d', false],
  ['  ', false],
])('"%s" is short enough to be spelled: %s', (backText, expected) => {
  expect(isShortAnswer(Card.create({ backText }), appId)).toBe(expected)
})
