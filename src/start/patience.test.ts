/*
 * Runs on fake timers, so the seconds pass without real waiting.
 */
import { expect, test, vi } from 'vitest'
import { withPatience } from './patience'

test('patience ends when a task is silent, not when it is slow', async () => {
  vi.useFakeTimers()
  let settled = ''
  const slow = withPatience(1000, async alive => {
    for (let step = 0; step < 5; step++) {
      await new Promise(resolve => setTimeout(resolve, 800))
      alive()
    }
    return 'done'
  })
  const silent = withPatience(1000, () => new Promise(() => {})).catch(error => {
    settled = error.message
  })
  // The five steps of 800 ms end at 4000 ms, well past the limit of 1000 ms, and 4500 covers them
  // all.
  await vi.advanceTimersByTimeAsync(4500)
  expect(await slow).toBe('done')
  await silent
  expect(settled).toBe('No answer for 1 s')
  vi.useRealTimers()
})
