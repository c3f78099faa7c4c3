/*
 * Runs three calls side by side under fake timers, so that minutes of waiting pass at once, and
 * checks which of them `retryWhileBusy` repeats, until when, and what it returns or throws.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CallFailure } from '../../remote'
import { retryWhileBusy } from './retry-while-busy'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Fails in this way so often, ten seconds after each call. */
function failing(error: CallFailure, times: number) {
  let calls = 0
  return async () => {
    await new Promise(resolve => setTimeout(resolve, 10_000))
    if (++calls <= times) throw error
    return calls
  }
}

test('who registers with hundreds of others waits for minutes, and for nothing that stays wrong', async () => {
  const busy = new CallFailure('network', '503', 503)
  const taken = new CallFailure('refused', 'No', 400)
  // Eight failures of ten seconds and pauses of at most three stay below two minutes, so the ninth
  // call succeeds. A hundred don't, and code 400 isn't repeated.
  const outcomes = Promise.allSettled([
    retryWhileBusy(failing(busy, 8)),
    retryWhileBusy(failing(busy, 100)),
    retryWhileBusy(failing(taken, 1)),
  ])
  await vi.runAllTimersAsync()
  expect(await outcomes).toEqual([
    { status: 'fulfilled', value: 9 },
    { status: 'rejected', reason: busy },
    { status: 'rejected', reason: taken },
  ])
})
