/*
 * Drives `Listing` with hand-made services to check paging, catching up, changes made during a
 * request, and failures. `serviceWith` holds back each reply until `answer` releases it, which
 * lets a test act while a request is open. The other tests use mocks that settle at once, with
 * replies queued in the order in which the list will ask for them.
 */
import { expect, test, vi } from 'vitest'
import { type Changes, Listing } from './listing'

interface Item {
  id: string
  state?: 'sending' | 'sent'
}

/** A service that returns two entries per page, the newest first, once the test allows it. */
function serviceWith(...ids: string[]) {
  const service = { ids, replies: [] as (() => void)[], asked: [] as (string | undefined)[] }
  const list = new Listing<Item, string>({
    idOf: entry => entry.id,
    isLocal: entry => entry.state === 'sending',
    load: after => {
      service.asked.push(after)
      const start = after ? service.ids.indexOf(after) + 1 : 0
      const page = service.ids.slice(start, start + 2)
      // The cursor is the last id of the page, given only if entries remain. With five entries the
      // pages are `ed`, `dc` after the cursor `d` moves on to `cb`, and finally `a` without a
      // cursor.
      const next = service.ids.length > start + 2 ? page.at(-1) : undefined
      const reply = { items: page.map(id => ({ id })), next }
      return new Promise(resolve => service.replies.push(() => resolve(reply)))
    },
  })
  // Releases the oldest waiting reply and then waits for the work that asked for it. The work must
  // already have been started, and without a request this fails.
  const answer = async (work: Promise<void>) => {
    await vi.waitFor(() => expect(service.replies).not.toHaveLength(0))
    service.replies.shift()?.()
    await work
  }
  return { service, list, answer, ids: () => list.items.map(({ id }) => id).join('') }
}

test('pages come one at a time, and the end is known', async () => {
  const { service, list, answer, ids } = serviceWith('e', 'd', 'c', 'b', 'a')
  // The second call and the reload join the first request, as the first page is already on its
  // way. One reply therefore settles all three.
  const both = Promise.all([list.loadMore(), list.loadMore(), list.reload()])
  await answer(both.then(() => {}))
  expect(ids()).toBe('ed')
  await answer(list.loadMore())
  expect([ids(), list.hasMore]).toEqual(['edcb', true])
  await answer(list.loadMore())
  // The end is known by now, so this call sends nothing and needs no reply.
  await list.loadMore()
  expect([ids(), list.hasMore, service.asked]).toEqual(['edcba', false, [undefined, 'd', 'b']])
})

test('what came, changed and went is told from a point on, or the list begins anew', async () => {
  const item = (time: number, text = `${time}`) => ({ time, text })
  type TimedItem = ReturnType<typeof item>
  const loadChanges = vi.fn<(since: number) => Promise<Changes<TimedItem> | undefined>>()
  loadChanges.mockResolvedValue({ items: [], mark: 2 })
  // The first page is asked for without a cursor, which the default 99 stands for. It ends at 40
  // and hands out mark 1; the list ignores the mark of the later page.
  const load = vi.fn(async (after = 99) => ({
    items: [item(after === 99 ? 50 : 30), item(after === 99 ? 40 : 20)],
    next: after === 99 ? 40 : undefined,
    mark: after === 99 ? 1 : 9,
  }))
  const times = { idOf: ({ time }: TimedItem) => time, timeOf: ({ time }: TimedItem) => time }
  const list = new Listing<TimedItem, number>({ ...times, load, loadChanges })
  const texts = () => list.items.map(({ text }) => text).join(' ')
  await list.loadMore()
  // The learner's own entry doesn't mean that earlier entries of others are already here.
  list.put(item(70))
  loadChanges.mockResolvedValueOnce({
    items: [item(60), item(50, 'liked'), item(35)],
    gone: [40],
    mark: 2,
  })
  // The first call runs at once from mark 1. The other two share one later request, which starts
  // from the mark 2 that the first reply brought.
  await Promise.all([list.catchUp(), list.catchUp(), list.catchUp()])
  expect(loadChanges.mock.calls).toEqual([[1], [2]])
  // The older entry isn't shown before its page is loaded.
  expect(texts()).toBe('70 60 liked')
  await list.loadMore()
  expect([texts(), list.hasMore]).toEqual(['70 60 liked 30 20', false])
  // Without changes to apply, the list loads its first page again. Nothing here is local, so 70
  // and 60 go too.
  loadChanges.mockResolvedValueOnce(undefined)
  await list.catchUp()
  expect([texts(), list.hasMore]).toEqual(['50 40', true])
})

test('what changes during a request outlives its reply, as does what is being sent', async () => {
  const { service, list, answer, ids } = serviceWith('c', 'b', 'a')
  await answer(list.loadMore())
  list.put({ id: '1', state: 'sending' })
  list.put({ id: '2', state: 'sending' })
  const reload = list.reload()
  // The request must be open before the next changes, because only those made during a request are
  // applied again to its reply.
  await vi.waitFor(() => expect(service.replies).toHaveLength(1))
  list.put({ id: 'd', state: 'sent' }, '1')
  list.remove('b')
  list.put({ id: 'e' })
  await answer(reload)
  // The reply still has `b` and lacks `d` and `e`. Kept local entries and the page give `21cb`;
  // replaying the changes turns 1 into `d`, drops `b` and puts `e` on top.
  expect(ids()).toBe('e2dc')
  // A live event may arrive before the response that contains the same entry.
  list.put({ id: 'f' })
  // Both `f` and `2` match, so they merge into one entry at the place of the first match.
  list.put({ id: 'f', state: 'sent' }, '2')
  expect(ids()).toBe('fedc')
  expect(list.items.map(list.keyOf), 'rows stay when the service gives ids').toEqual([...'2e1c'])
})

test('a failed request keeps the list and can be tried again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const load = vi.fn().mockResolvedValueOnce({ items: [{ id: 'b' }], next: 1 })
  const list = new Listing<Item, number>({ idOf: ({ id }) => id, load })
  const told = vi.fn()
  await list.loadMore()
  // Listening starts after the first page, so only the failed request can have called `told`.
  list.onChange(told, AbortSignal.timeout(60_000))
  load.mockRejectedValueOnce(new Error('no answer'))
  await list.loadMore()
  expect([list.items.length, list.failed, list.hasMore]).toEqual([1, 'more', true])
  expect(told).toHaveBeenCalled()
  // A service that returns the same cursor again has no more entries.
  load.mockResolvedValueOnce({ items: [{ id: 'b' }, { id: 'a' }], next: 1 })
  await list.retry()
  expect([list.items.length, list.failed, list.hasMore]).toEqual([2, undefined, false])
  expect(load).toHaveBeenLastCalledWith(1)
})
