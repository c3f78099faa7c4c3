/*
 * Checks the time limit of inTime with a faked clock, and that no timer is left behind.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { inTime } from './patience'

afterEach(() => void vi.useRealTimers())

test('who has waited for long is told to come back, and nobody else', async () => {
  vi.useFakeTimers()
  const waiting = inTime(() => new Promise(() => {}))
  // Attached before the clock moves, or the rejection would come while nobody handles it.
  const told = expect(waiting).rejects.toMatchObject({ statusCode: 503 })
  await vi.advanceTimersByTimeAsync(10_000)
  await told
  expect(await inTime(async () => 7)).toBe(7)
  expect(vi.getTimerCount()).toBe(0)
})
