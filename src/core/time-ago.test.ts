/*
 * Checks relative times around the limits where the unit changes, and the dates after a day.
 */
import { expect, test } from 'vitest'
import { timeAgo, timeAgoLong } from './time-ago'

const now = new Date(2024, 2, 5, 9, 30).getTime()

// 3600 seconds are 60 minutes, which isn't above 60, so hours start at 3660.
test.each([
  [-5, '1s ago'],
  [60, '60s ago'],
  [61, '1m ago'],
  [3600, '60m ago'],
  [3660, '1h ago'],
  [86_400, '24h ago'],
  [86_401, '04/03-09:29'],
])('%i seconds ago reads %s', (seconds, expected) => {
  expect(timeAgo(now - seconds * 1000, now)).toBe(expected)
})

test('the long form has a date in words', () => {
  expect(timeAgoLong(now - 90_000_000, now)).toBe('Mar 4 at 08:30')
})
