/*
 * Checks `scheduleAfter` against stored schedules from before, on and after the current day, with
 * a fixed clock so that the results don't depend on when the tests run.
 */
import { expect, test } from 'vitest'
import { scheduleAfter } from './schedule'

const hour = 3_600_000
/**
 * Noon in local time, so an hour either way and the ten minutes up to `soon` stay within the same
 * day.
 */
const now = new Date(2024, 2, 5, 12).getTime()
const soon = now + 600_000
const fresh = { time: soon, count: 1, status: 0, afterDay: 3 }

test.each([
  ['nothing stored', {}, fresh],
  ['days ago', { time: now - 120 * hour, count: 4, afterDay: 3 }, fresh],
  ['yesterday', { time: now - 24 * hour, count: 4, afterDay: 3 }, { ...fresh, count: 4 }],
  [
    'later today',
    { time: now + hour, count: 2, status: 1 },
    { ...fresh, time: now + hour, count: 2 },
  ],
  ['earlier today', { time: now - hour, count: 2 }, { ...fresh, count: 2 }],
  ['none left today', { time: now - hour, count: 0 }, { ...fresh, time: now - hour, count: 0 }],
  ['tomorrow', { time: now + 24 * hour, count: 2 }, fresh],
])('the next challenge of a bot: %s', (_, stored, expected) => {
  expect(scheduleAfter(stored, now)).toEqual(expected)
})
