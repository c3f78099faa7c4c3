/*
 * Runs Outbox on one database that both tests share, so each test has to leave UntoldNotice empty
 * for the next. Delivery goes on in the background after a commit, so the tests poll with
 * vi.waitFor where awaiting the write isn't enough.
 */
import { afterAll, beforeAll, expect, inject, test, vi } from 'vitest'
import { openStore } from '../store/open-store'
import type { Store } from '../store/store'
import { createTables } from '../store/tables'
import { emptyDatabase } from '../testing/database'
import { Outbox } from './outbox'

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

test('what an ended process has not delivered is delivered by others, once, and stays until that works', async () => {
  const delivered: string[] = []
  const ended = new Outbox(store, async () => {})
  // Once closed, deliverOne returns early, so the notice added next is stored but stays in the
  // table.
  await ended.close()
  await store.write(() => ended.add('from before'))
  // The constructor takes over stored notices at once. The rejection undoes the DELETE, so the row
  // is still there for the next outbox.
  const failing = new Outbox(store, () => Promise.reject(new Error('no')))
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await vi.waitFor(() => expect(log).toHaveBeenCalled())
  await failing.close()

  const stores = [store, inject('postgres') ? openStore(data.database) : store]
  const others = stores.map(one => new Outbox(one, async notice => void delivered.push(notice)))
  await vi.waitFor(() => expect(delivered).toEqual(['from before']))
  // The throw undoes the row together with the rest of the transaction, so 'never' must not show
  // up in the list below.
  const undone = store.write(async () => {
    await others[0]!.add('never')
    throw new Error('undone')
  })
  await expect(undone).rejects.toThrow('undone')
  await store.write(() => others[0]!.add('now'))
  await vi.waitFor(() => expect(delivered).toEqual(['from before', 'now']))
  for (const other of others) await other.close()
  if (stores[1] !== store) await stores[1]!.close()
})

test('what could not be delivered for a while, such as on a full disk, is delivered later', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const deliver = vi.fn().mockRejectedValueOnce(new Error('The disk is full'))
  const outbox = new Outbox(store, deliver)
  await store.write(() => outbox.add('late'))
  await vi.waitFor(() => expect(log).toHaveBeenCalledWith(new Error('The disk is full')))
  // This is retryMs, after which failed is cleared. Some 360 polls fire within this one call too,
  // but their queries only finish afterwards. The id may be queued many times, yet the first
  // delivery deletes the row, so deliver runs just once more.
  vi.advanceTimersByTime(3_600_000)
  vi.useRealTimers()
  await vi.waitFor(async () => {
    expect(await store.all('SELECT id FROM UntoldNotice')).toEqual([])
  })
  expect(deliver.mock.calls).toEqual([['late'], ['late']])
  await outbox.close()
})
