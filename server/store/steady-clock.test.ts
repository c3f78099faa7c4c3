/*
 * Checks when the clock counts as steady, and that tables from a newer version are refused.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { emptyDatabase } from '../testing/database'
import { openStore } from './open-store'
import { isClockSteady, noteClock } from './steady-clock'
import { createTables } from './tables'

afterEach(() => void vi.useRealTimers())

test('nothing seems old while the clock is a year ahead, nor for some days after', async () => {
  const data = await emptyDatabase()
  const store = openStore(data.database)
  await createTables(store)
  const start = Date.now()
  const hour = 1 / 24
  // Day 400 is a jump, so trust begins at day 407. Going back to day 1 is another, which moves it
  // to day 8: 7 is too early, 9 is not. The gap from 9 to 60 is over 30 days, so trust begins at
  // 67.
  for (const [days, isSteady] of [
    [0, true],
    [hour, true],
    [400, false],
    [400 + hour, false],
    [1, false],
    [7, false],
    [9, true],
    // Over the holidays, nobody was here.
    [60, false],
    [68, true],
  ] as const) {
    vi.useFakeTimers({ toFake: ['Date'], now: start + days * 86_400_000 })
    expect(await isClockSteady(store), `after ${days} days`).toBe(isSteady)
    // The next gap is measured from this note, so the order of the days matters.
    await noteClock(store)
  }
  vi.useRealTimers()
  await store.close()
  data.remove()
})

test('a version that is older than its data stops before it changes them', async () => {
  const data = await emptyDatabase()
  const store = openStore(data.database)
  await createTables(store)
  await store.put('Upgrade', { number: 1000 })
  await expect(createTables(store)).rejects.toThrow('newer version of the service')
  await store.close()
  data.remove()
})
