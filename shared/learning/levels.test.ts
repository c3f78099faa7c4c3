/*
 * Checks level counts where the level size changes: 200 cards make 20, 201 make 14.
 */
import { expect, test } from 'vitest'
import { levelCount, reachedLevels } from './levels'

test('larger topics have larger levels', () => {
  expect([0, 10, 11, 200, 201, 1201].map(levelCount)).toEqual([0, 2, 2, 20, 14, 25])
  expect([reachedLevels(120, 45), reachedLevels(0, 45)]).toEqual([5, 0])
})
