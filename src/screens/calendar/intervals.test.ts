/*
 * Checks which problem, if any, `readIntervals` finds in values split from one text.
 */
import { expect, test } from 'vitest'
import { readIntervals } from './intervals'

// In `5 3 0 50 100`, the 3 fails before the 0 is reached.
test.each([
  ['1 3 10 50 100', undefined],
  ['2 2 10 50 100', 'boxIntervalsNotIncreasing'],
  ['5 3 0 50 100', 'boxIntervalsNotIncreasing'],
  ['0 3 10 50 100', 'enterCorrectValue'],
  ['1 3 10 0 100', 'enterCorrectValue'],
  ['9 3 10 - 100', 'enterCorrectValue'],
  ['1 3 10 50.5 100', 'enterCorrectValue'],
])('%s', (typed, problem) => {
  expect(readIntervals(typed.split(' ')).problem).toBe(problem)
})
