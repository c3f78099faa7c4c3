/*
 * Checks shuffling and random integers with fixed numbers.
 */
import { expect, test } from 'vitest'
import { randomBetween, shuffled } from './random'

test('a shuffled list keeps its elements and leaves the original alone', () => {
  const list = [1, 2, 3, 4, 5]
  // With 0, each step swaps with the first element: 51234 never occurs, but 52341, 42351, 32451,
  // 23451.
  expect(shuffled(list, () => 0)).toEqual([2, 3, 4, 5, 1])
  expect(list).toEqual([1, 2, 3, 4, 5])
  expect([0, 0.5, 0.999].map(value => randomBetween(16, 30, () => value))).toEqual([16, 23, 30])
})
