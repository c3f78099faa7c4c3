/*
 * Checks with fake timers when `any` turns false: after the last caller ends, or when the time
 * limit runs out.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Callers } from './callers'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('what one caller ends stays for the others', () => {
  const seen: boolean[] = []
  const callers = new Callers(() => seen.push(callers.any), 20_000)
  const first = callers.add()
  const second = callers.add()
  first()
  first()
  expect(callers.any).toBe(true)
  second()
  // Two calls of `add` and two effective ends; the repeated `first()` reports nothing.
  expect(seen).toEqual([true, true, true, false])
})

test('it goes 20 s after the last call, and a caller that ends later harms no newer one', () => {
  const callers = new Callers(() => {}, 20_000)
  const forgetful = callers.add()
  vi.advanceTimersByTime(15_000)
  callers.add()
  // The second `add` restarted the timer at 15 s, so it runs out at 35 s.
  vi.advanceTimersByTime(19_999)
  expect(callers.any).toBe(true)
  vi.advanceTimersByTime(1)
  expect(callers.any).toBe(false)
  callers.add()
  forgetful()
  expect(callers.any).toBe(true)
})
