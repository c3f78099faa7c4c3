import { afterEach, expect, test, vi } from 'vitest'
import { openStore } from '../store/open-store'
import { createTables } from '../store/tables'
import { Attempts, networkOf } from './attempts'

afterEach(() => vi.useRealTimers())

test('a count that began while the clock was ahead locks nobody out later', async () => {
  const store = openStore(':memory:')
  await createTables(store)
  const attempts = new Attempts(store)
  const now = Date.now()
  vi.useFakeTimers({ toFake: ['Date'], now: now + 30 * 86_400_000 })
  await attempts.count('guesses', 1)
  vi.setSystemTime(now)
  await attempts.count('guesses', 1)
  await expect(attempts.count('guesses', 1)).rejects.toThrow('in 15 min')
  vi.setSystemTime(now + 16 * 60_000)
  await attempts.count('guesses', 1)
  await store.close()
})

test('all addresses of one house count together, those of others apart', () => {
  expect(networkOf('2001:db8:1:2:3:4:5:6')).toBe(networkOf('2001:db8:1:2::7'))
  expect(networkOf('2001:db8::1')).toBe(networkOf('2001:db8:0:0:8::'))
  expect(networkOf('2001:db8:1:2::7')).not.toBe(networkOf('2001:db8:1:3::7'))
  expect(networkOf('::ffff:192.0.2.1')).not.toBe(networkOf('::ffff:192.0.2.2'))
})
