/*
 * Checks the calendar arithmetic and the formats in fixed time zones, so that the result doesn't
 * depend on the machine.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Day, formatDateTime, formatMinutesSeconds } from './day'

const zone = process.env.TZ
beforeAll(() => {
  process.env.TZ = 'Europe/Paris'
})
afterAll(() => {
  process.env.TZ = zone
})

/**
 * A text without a zone is read as local time, so this must run after the zone is set.
 */
const at = (text: string) => new Date(text).getTime()

test('days are counted by midnights, also over the change of the clocks', () => {
  // In Paris, 31 March 2024 has 23 hours and 27 October has 25. Divided by 24 hours, both must
  // round to one day.
  for (const [from, to, days] of [
    ['2024-03-30T23:59', '2024-03-31T00:01', 1],
    ['2024-03-31T00:30', '2024-04-01T00:00', 1],
    ['2024-10-27T00:00', '2024-10-28T23:00', 1],
    ['2024-03-05T12:00', '2024-03-02T13:00', -3],
    ['2024-03-05T00:00', '2024-03-05T23:59', 0],
  ] as const) {
    expect(Day.between(at(from), at(to))).toBe(days)
    expect(Day.add(at(from), days)).toBe(Day.start(at(to)))
  }
})

// Summer time skips the first hour of 29 March in Beirut, and the last one of 28 March in Nuuk.
test.each(['Asia/Beirut', 'America/Nuuk'])(
  'a day that lacks its first or last hour in %s counts as one',
  timeZone => {
    process.env.TZ = timeZone
    const days = [27, 28, 29, 30].map(day => new Date(2026, 2, day).getTime())
    expect([0, 1, 2, 3].map(count => Day.add(at('2026-03-27T23:30'), count))).toEqual(days)
    // Starting from the 29th counts over the short day in both directions.
    expect([-2, -1, 0, 1].map(count => Day.add(at('2026-03-29T23:30'), count))).toEqual(days)
    process.env.TZ = 'Europe/Paris'
  },
)

test('days have a number and a text', () => {
  const time = at('2024-03-05T09:07')
  expect([Day.number(time), formatDateTime(time), formatDateTime(undefined)]).toEqual([
    20240305,
    '09:07 05/03/2024',
    '',
  ])
  // Minutes go on past 59, since there are no hours.
  expect([0, 7, 125, 3600].map(formatMinutesSeconds)).toEqual(['00:00', '00:07', '02:05', '60:00'])
})
