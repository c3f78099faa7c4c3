/*
 * Checks the edges of the six-week grid and of stepping by months, in local time.
 */
import { expect, test } from 'vitest'
import { Day } from '../../../shared/basics/day'
import { addMonths, daysAround } from './calendar-days'

const at = (year: number, month: number, day = 1) => new Date(year, month - 1, day).getTime()

test.each([
  ['a 1st on Sunday ends the first week', at(2024, 9), at(2024, 8, 26), at(2024, 10, 6)],
  ['a 1st on Monday starts the first week', at(2024, 7), at(2024, 7, 1), at(2024, 8, 11)],
  ['over the end of summer time', at(2024, 10), at(2024, 9, 30), at(2024, 11, 10)],
])('%s', (_, month, first, last) => {
  const days = daysAround(month)
  expect([days.length, days[0], days.at(-1)]).toEqual([42, first, last])
  // Adding 24 hours a day would miss midnight after a clock change, in time zones that have one.
  expect(days.every(day => day === Day.start(day))).toBe(true)
})

// Without going to the 1st beforehand, 31 January plus a month would be "31 February", which
// `Date` turns into 2 March 2024.
test('months step by the calendar, also from a 31st', () => {
  expect(addMonths(at(2024, 1, 31), 1)).toBe(at(2024, 2))
  expect(addMonths(at(2024, 3, 31), -1)).toBe(at(2024, 2))
  expect(addMonths(at(2024, 12, 31), 1)).toBe(at(2025, 1))
})
