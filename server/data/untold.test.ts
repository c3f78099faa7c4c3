/*
 * Checks that a notice added inside a write of the store reaches the callback of an `Untold`, also
 * if the one that added it is closed or the first try fails. Both tests use one database, so a
 * notice left over from the first would show up among the calls counted in the second.
 */
import { afterAll, beforeAll, expect, inject, test, vi } from 'vitest'
import { openStore } from '../store/open-store'
import type { Store } from '../store/store'
import { createTables } from '../store/tables'
import { emptyDatabase } from '../testing/database'
import { Untold } from './untold'

let data: Awaited<ReturnType<typeof emptyDatabase>>
let store: Store

beforeAll(async () => {
  data = await emptyDatabase()
  store = openStore(data.database)
  await createTables(store)
})
afterAll(async () => {
  await store.close()
  data.remove()
})

test('what an ended process has not told is told by others, once, and stays until that works', async () => {
  const told: string[] = []
  const ended = new Untold(store, async () => {})
  await ended.close()
  await store.write(() => ended.add('from before'))
  // Nothing is added while this one is open, so the failure that it logs comes from the notice
  // left by the closed one.
  const failing = new Untold(store, () => Promise.reject(new Error('no')))
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await vi.waitFor(() => expect(log).toHaveBeenCalled())
  await failing.close()

  const stores = [store, inject('postgres') ? openStore(data.database) : store]
  const others = stores.map(one => new Untold(one, async notice => void told.push(notice)))
  await vi.waitFor(() => expect(told).toEqual(['from before']))
  const undone = store.write(async () => {
    await others[0]!.add('never')
    throw new Error('undone')
  })
  await expect(undone).rejects.toThrow('undone')
  await store.write(() => others[0]!.add('now'))
  // The whole list is compared, so a second 'from before' or the undone 'never' would fail here.
  await vi.waitFor(() => expect(told).toEqual(['from before', 'now']))
  for (const other of others) await other.close()
  if (stores[1] !== store) await stores[1]!.close()
})

test('what could not be told for a while, such as on a full disk, is told later', async () => {
  // Intervals are faked before `Untold` is created: one started on the real clock wouldn't move
  // with the hour (3,600,000 ms) that is skipped below.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const tell = vi.fn().mockRejectedValueOnce(new Error('The disk is full'))
  const untold = new Untold(store, tell)
  await store.write(() => untold.add('late'))
  await vi.waitFor(() => expect(log).toHaveBeenCalledWith(new Error('The disk is full')))
  vi.advanceTimersByTime(3_600_000)
  vi.useRealTimers()
  await vi.waitFor(async () => {
    expect(await store.all('SELECT id FROM UntoldNotice')).toEqual([])
  })
  expect(tell.mock.calls).toEqual([['late'], ['late']])
  await untold.close()
})
