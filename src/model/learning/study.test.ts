import { expect, test, vi } from 'vitest'
import { AppConstants, EditionConfig } from '../edition'
import { Card } from '../records'
import { gameTypeFor, isShortAnswer } from './study'

const { appId } = EditionConfig
const { ieltsAppId } = AppConstants

test.each([
  ['a type of its level', 3, [4, 17], ieltsAppId, [4]],
  ['any allowed type when none fits', 3, [17, 18], ieltsAppId, [17, 18]],
  ['any allowed type once it is known well', 5, [4, 18], ieltsAppId, [4, 18]],
])('a card gets %s', (_, level, allowed, app, expected) => {
  const given = [0, 0.35, 0.7, 0.99].map(value => gameTypeFor(level, allowed, app, () => value))
  expect(new Set(given)).toEqual(new Set(expected))
})

test.each([
  [true, [3, 4, 6]],
  [false, [3, 6]],
])('an edition that plays all games (%s) mixes in spelling', (playsAll, expected) => {
  vi.spyOn(EditionConfig, 'playsAllGames', 'get').mockReturnValue(playsAll)
  const given = [0, 0.35, 0.7, 0.99].map(value => gameTypeFor(3, [6, 4, 3], appId, () => value))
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
