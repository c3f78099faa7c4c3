/*
 * Checks the limits against a real database while the clock is set by hand. The tests share one
 * store and its rows, so each uses names of its own for what it counts. Time stands still unless a
 * test moves it, which makes the waits exact.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { Unavailable } from '../basics/refused'
import { openStore } from '../store/open-store'
import type { Store } from '../store/store'
import { createTables } from '../store/tables'
import { emptyDatabase } from '../testing/database'
import { networkOf, RateLimits } from './rate-limits'

let data: Awaited<ReturnType<typeof emptyDatabase>>
let store: Store
let rateLimits: RateLimits
beforeAll(async () => {
  data = await emptyDatabase()
  store = openStore(data.database)
  await createTables(store)
  rateLimits = new RateLimits(store)
})
afterAll(async () => {
  await store.close()
  data.remove()
})

const start = Date.now()
const minuteMs = 60_000
// Only `Date` is replaced, since the database may need real timers.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: start }))
afterEach(() => vi.useRealTimers())
const wait = (minutes: number) => vi.setSystemTime(Date.now() + minutes * minuteMs)

/**
 * One attempt is forgotten every 150 / 10 = 15 minutes.
 */
const guesses = { name: 'guesses', most: 10, periodMs: 150 * minuteMs }
const guess = () => rateLimits.count(guesses.name, guesses.most, guesses.periodMs)

test('some attempts may come at once, and others one by one, however many were refused', async () => {
  for (let time = 0; time < 10; time++) await guess()
  // If refused attempts counted too, the wait would grow beyond 15 minutes.
  for (let time = 0; time < 50; time++) await expect(guess()).rejects.toThrow('in 15 min')
  wait(15)
  await guess()
  await expect(guess()).rejects.toThrow('in 15 min')
  // After the whole period nothing is left of the earlier attempts, so ten fit again.
  wait(150)
  for (let time = 0; time < 10; time++) await guess()
  await rateLimits.forget(guesses)
  await guess()
})

test('failures count once they are known, and are checked without being counted', async () => {
  const [own, shared] = [
    { name: 'own', most: 2 },
    { name: 'shared', most: 1 },
  ]
  for (let time = 0; time < 5; time++) await rateLimits.check([own, shared])
  expect(await rateLimits.recent(own)).toBe(0)
  await rateLimits.add(own)
  await rateLimits.check([own, shared])
  await rateLimits.add(shared)
  // One attempt fills 'shared', while 'own' has room for a second: 7.5 + 7.5 - 15 leaves no wait.
  await expect(rateLimits.check([own, shared])).rejects.toThrow('in 15 min')
  await rateLimits.check([own])
  expect(await rateLimits.recent(own)).toBe(1)
})

test('where the next place is free soon, the app only has to try again', async () => {
  const many = { name: 'many', most: 200 }
  for (let time = 0; time < 200; time++) await rateLimits.count(many.name, many.most)
  // A place comes back every 15 min / 200 = 4.5 s. That is below the 9 s up to which `tooMany`
  // answers with `Unavailable`.
  await expect(rateLimits.count(many.name, many.most)).rejects.toThrow(Unavailable)
  vi.setSystemTime(Date.now() + 5000)
  await rateLimits.count(many.name, many.most)
})

test('what was counted while the clock was ahead locks nobody out later', async () => {
  wait(30 * 24 * 60)
  await rateLimits.count('early', 1)
  vi.setSystemTime(start)
  // The stored time is now more than two periods ahead, so it counts as nothing and is
  // overwritten.
  await rateLimits.count('early', 1)
  await expect(rateLimits.count('early', 1)).rejects.toThrow('in 15 min')
})

test('all addresses of one house count together, those of others apart', () => {
  expect(networkOf('2001:db8:1:2:3:4:5:6')).toBe(networkOf('2001:db8:1:2::7'))
  // Groups left out by '::' count as 0, so both become 2001:db8:0:0.
  expect(networkOf('2001:db8::1')).toBe(networkOf('2001:db8:0:0:8::'))
  expect(networkOf('2001:db8:1:2::7')).not.toBe(networkOf('2001:db8:1:3::7'))
  // Addresses with a dot are compared whole.
  expect(networkOf('::ffff:192.0.2.1')).not.toBe(networkOf('::ffff:192.0.2.2'))
})
