/*
 * Checks the points of right answers after 0 to 6 seconds in three types of game.
 */
import { expect, test } from 'vitest'
import { pointsFor } from './points'

test.each([
  [3, [3, 3, 3, 2, 2, 1, 1]],
  [17, [3, 3, 3, 3, 2, 2, 1]],
  [15, [0, 0, 0, 0, 0, 0, 0]],
])('a right answer in game %i scores by the second', (gameType, expected) => {
  expect(expected.map((_, seconds) => pointsFor(gameType, true, seconds))).toEqual(expected)
})
