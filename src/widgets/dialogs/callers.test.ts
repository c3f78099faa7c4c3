import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Callers } from './callers'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('what one caller ends stays for the others', () => {
  const seen: boolean[] = []
  const callers = new Callers(() => seen.push(callers.any), 20_000)
  const first = callers.begin()
  const second = callers.begin()
  first()
  first()
  expect(callers.any).toBe(true)
  second()
  expect(seen).toEqual([true, true, true, false])
})

test('it goes 20 s after the last call, and a caller that ends later harms no newer one', () => {
  const callers = new Callers(() => {}, 20_000)
  const forgetful = callers.begin()
  vi.advanceTimersByTime(15_000)
  callers.begin()
  vi.advanceTimersByTime(19_999)
  expect(callers.any).toBe(true)
  vi.advanceTimersByTime(1)
  expect(callers.any).toBe(false)
  callers.begin()
  forgetful()
  expect(callers.any).toBe(true)
})
