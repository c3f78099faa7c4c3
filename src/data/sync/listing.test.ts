import { expect, test, vi } from 'vitest'
import { Listing } from './listing'

interface Entry {
  id: string
  state?: 'sending' | 'sent'
}

/** A service that gives two entries a page, the newest first, once it is let. */
function serviceWith(...ids: string[]) {
  const service = { ids, replies: [] as (() => void)[], asked: [] as (string | undefined)[] }
  const list = new Listing<Entry, string>({
    idOf: entry => entry.id,
    isLocal: entry => entry.state === 'sending',
    load: after => {
      service.asked.push(after)
      const start = after ? service.ids.indexOf(after) + 1 : 0
      const page = service.ids.slice(start, start + 2)
      const next = service.ids.length > start + 2 ? page.at(-1) : undefined
      const reply = { items: page.map(id => ({ id })), next }
      return new Promise(resolve => service.replies.push(() => resolve(reply)))
    },
  })
  const answer = async (work: Promise<void>) => {
    await vi.waitFor(() => expect(service.replies).not.toHaveLength(0))
    service.replies.shift()?.()
    await work
  }
  return { service, list, answer, ids: () => list.items.map(({ id }) => id).join('') }
}

test('pages come one at a time, and the end is known', async () => {
  const { service, list, answer, ids } = serviceWith('e', 'd', 'c', 'b', 'a')
  const both = Promise.all([list.loadMore(), list.loadMore(), list.reload()])
  await answer(both.then(() => {}))
  expect(ids()).toBe('ed')
  await answer(list.loadMore())
  expect([ids(), list.hasMore]).toEqual(['edcb', true])
  await answer(list.loadMore())
  await list.loadMore()
  expect([ids(), list.hasMore, service.asked]).toEqual(['edcba', false, [undefined, 'd', 'b']])
})

test('news come in front of the older pages, or in their place when there are too many', async () => {
  const { service, list, answer, ids } = serviceWith('d', 'c', 'b', 'a')
  await answer(list.loadMore())
  await answer(list.loadMore())
  service.ids.unshift('e')
  await answer(list.catchUp())
  expect([ids(), list.hasMore]).toEqual(['edcba', false])
  service.ids.unshift('h', 'g', 'f')
  await answer(list.catchUp())
  expect([ids(), list.hasMore]).toEqual(['hg', true])
  await answer(list.loadMore())
  expect(ids()).toBe('hgfe')
})

test('what changes during a request outlives its reply, as does what is being sent', async () => {
  const { service, list, answer, ids } = serviceWith('c', 'b', 'a')
  await answer(list.loadMore())
  list.put({ id: '1', state: 'sending' })
  list.put({ id: '2', state: 'sending' })
  const reload = list.reload()
  await vi.waitFor(() => expect(service.replies).toHaveLength(1))
  list.put({ id: 'd', state: 'sent' }, '1')
  list.remove('b')
  list.put({ id: 'e' })
  await answer(reload)
  expect(ids()).toBe('e2dc')
  // The live news of an entry may come before the reply that names it.
  list.put({ id: 'f' })
  list.put({ id: 'f', state: 'sent' }, '2')
  expect(ids()).toBe('fedc')
})

test('a failed request keeps the list and can be tried again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const load = vi.fn().mockResolvedValueOnce({ items: [{ id: 'b' }], next: 1 })
  const list = new Listing<Entry, number>({ idOf: ({ id }) => id, load })
  const told = vi.fn()
  await list.loadMore()
  list.onChange(told, AbortSignal.timeout(60_000))
  load.mockRejectedValueOnce(new Error('no answer'))
  await list.loadMore()
  expect([list.items.length, list.failed, list.hasMore]).toEqual([1, 'more', true])
  expect(told).toHaveBeenCalled()
  // A service that leads in a circle has no more to give.
  load.mockResolvedValueOnce({ items: [{ id: 'b' }, { id: 'a' }], next: 1 })
  await list.retry()
  expect([list.items.length, list.failed, list.hasMore]).toEqual([2, undefined, false])
  expect(load).toHaveBeenLastCalledWith(1)
})
