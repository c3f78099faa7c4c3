/*
 * Checks the slots of `Queue` and `GroupQueue` with real timers and short waits, by noting who
 * gets in and when. A label or id is recorded only after `acquire` resolves, so the arrays show
 * the order in which slots were given, not asked for.
 */
import { EventEmitter } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { Unavailable } from '../basics/refused'
import { GroupQueue, Queue } from './queue'

test('so much is done at a time under each name, in the order in which it came', async () => {
  const queue = new Queue(2)
  const begun: string[] = []
  const enter = async (name: string, label: string) => {
    const release = await queue.acquire(name)
    begun.push(label)
    return release
  }
  // `setImmediate` runs after pending promise callbacks, so whoever was just given a slot has
  // recorded its label by then.
  const settle = () => new Promise(resolve => setImmediate(resolve))
  const first = await enter('ann', 'a')
  await enter('ann', 'b')
  const [third, fourth] = [enter('ann', 'c'), enter('ann', 'd')]
  await enter('bob', 'e')
  expect(begun).toEqual(['a', 'b', 'e'])
  first()
  // Releasing twice frees one slot only: 'c' begins, while 'd' still waits.
  first()
  await settle()
  expect(begun).toEqual(['a', 'b', 'e', 'c'])
  const release = await third
  release()
  await fourth
  expect(begun).toEqual(['a', 'b', 'e', 'c', 'd'])
})

test('a caller with few requests waits for no greedy one, and nobody for those who have left', async () => {
  const queue = new GroupQueue(2, 3)
  const order: string[] = []
  const work = async (id: string, connection = new Connection()) => {
    const release = await queue.acquire({ id, group: 'school', connection })
    order.push(id)
    await setTimeout(20)
    release()
  }
  const greedy = ['ann', 'bob'].flatMap(id => Array.from({ length: 10 }, () => work(id)))
  const gone = new Connection()
  // 'ann' has both her slots in use, so this one waits until its connection closes.
  const left = expect(work('ann', gone)).rejects.toThrow(Unavailable)
  gone.close()
  await left
  await setTimeout(50)
  const before = order.length
  const calm = new Connection()
  await work('calm', calm)
  // 'calm' has used no time yet, so it goes ahead of callers whose time was counted.
  expect(order.indexOf('calm') - before).toBeLessThan(4)
  expect(calm.listenerCount('close')).toBe(0)
  await Promise.all(greedy)
  // Twenty greedy ones and 'calm'; the one that left never began.
  expect(order).toHaveLength(21)
})

test('a newcomer finds a place while somebody with many requests is waiting', async () => {
  const queue = new Queue(4)
  // A quarter of four slots is one, so 'ann' gets three and her other requests wait.
  for (let time = 0; time < 6; time++) void queue.acquire('school', { caller: 'ann' })
  const newcomer = queue.acquire('school', { caller: 'ben' }).then(() => 'in')
  expect(await Promise.race([newcomer, setTimeout(100, 'waiting')])).toBe('in')
})

test('whoever would wait too long is refused at once', async () => {
  const queue = new Queue(1, 100)
  const work = () => queue.run('hash', () => setTimeout(50))
  // Ten runs of 50 ms raise the average from 0 to about 33 ms, so about four can wait within 100
  // ms.
  for (let time = 0; time < 10; time++) await work()
  const outcomes = await Promise.allSettled(Array.from({ length: 50 }, work))
  const done = outcomes.filter(({ status }) => status === 'fulfilled').length
  expect(done).toBeGreaterThan(1)
  expect(done).toBeLessThan(50)
})

class Connection extends EventEmitter {
  closed = false

  destroy() {
    this.close()
  }

  close() {
    this.closed = true
    this.emit('close')
  }
}
