/*
 * Checks which kind of question a card gets at a level of mastery, and which game types count as
 * chosen.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { EditionConfig } from '../../../shared/editions/config'
import { chooseKind, isSameMix, playedTypes } from './mix'

afterEach(() => {
  vi.restoreAllMocks()
})

/**
 * Four fixed values replace chance and are spread widely enough to reach each of up to three
 * kinds. The set then holds all outcomes, without their order.
 */
const given = (level: number, allowed: readonly number[]) =>
  new Set([0, 0.35, 0.7, 0.99].map(value => chooseKind(level, allowed, () => value)?.gameType))

test.each([
  ['in a way of its level', 3, [4, 17], [4]],
  ['in any allowed way when none fits', 3, [17, 18], [17, 18]],
  ['in any allowed way once it is known well', 5, [4, 18], [4, 18]],
])('a card is asked %s', (_, level, allowed, expected) => {
  expect(given(level, allowed)).toEqual(new Set(expected))
})

test('some editions only ask by choice and in writing until a card is known well', () => {
  vi.spyOn(EditionConfig, 'mixesByLevel', 'get').mockReturnValue(false)
  expect(given(1, [6, 4, 3])).toEqual(new Set([4, 3]))
  expect(given(5, [6])).toEqual(new Set([6]))
})

test('learners play what they chose, and all that is offered until then', () => {
  expect(playedTypes({ gameTypes: [] })).toEqual(expect.arrayContaining([3, 4, 6, 17]))
  expect(playedTypes({ gameTypes: [4, undefined] })).toEqual([4])
  // The full list in reverse is the same mix as no choice at all, but without one type it isn't.
  const all = playedTypes({ gameTypes: [] }).toReversed()
  expect(isSameMix({ gameTypes: [] }, { gameTypes: all })).toBe(true)
  expect(isSameMix({ gameTypes: [] }, { gameTypes: all.slice(1) })).toBe(false)
})
