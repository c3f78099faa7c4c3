import { afterEach, expect, test, vi } from 'vitest'
import { withTimeout } from './timeouts'

afterEach(() => void vi.useRealTimers())

test('a request that takes too long gets the status 503, and no other one', async () => {
  vi.useFakeTimers()
  const waiting = withTimeout(() => new Promise(() => {}))
  const failed = expect(waiting).rejects.toMatchObject({ statusCode: 503 })
  await vi.advanceTimersByTimeAsync(10_000)
  await failed
  expect(await withTimeout(async () => 7)).toBe(7)
  expect(vi.getTimerCount()).toBe(0)
})
