/*
 * Checks who has to give up a transfer when a group exceeds its bytes, seen by which connections
 * were closed.
 */
import { EventEmitter } from 'node:events'
import { expect, test } from 'vitest'
import { Unavailable } from '../basics/refused'
import { Transfers } from './transfers'

class Connection extends EventEmitter {
  closed = false

  destroy() {
    this.closed = true
    this.emit('close')
  }
}

test('where there is no room left, whoever has the most gives up the last', () => {
  const transfers = new Transfers(100)
  const add = (id: string, bytes: number, group = 'school') => {
    const connection = new Connection()
    transfers.add({ id, group, connection }, bytes)
    return connection
  }
  const [first, second, ann] = [add('greedy', 40), add('greedy', 30), add('ann', 25)]
  add('elsewhere', 90, 'home')
  // The group would hold 120 of 100 bytes. 'greedy' has the most, 70, and loses the later 30; the
  // 90 of 'home' don't count here.
  const ben = add('ben', 25)
  expect([first, second, ann, ben].map(({ closed }) => closed)).toEqual([false, true, false, false])
  // Nobody has more than this one would.
  expect(() => add('cora', 41)).toThrow(Unavailable)
  // Closing frees 40 bytes, so 50 + 41 fit.
  first.destroy()
  add('cora', 41)
  expect([ann.closed, ben.closed]).toEqual([false, false])
})
