/*
 * Follows one connection from `answerEarly` across the moment its databases arrive. Until
 * `open(real)` is called, reads come back empty, except from a table with a pending write, whose
 * reads have to wait for the real rows.
 */
import { expect, test, vi } from 'vitest'
import type { Connection } from './connection'
import { answerEarly } from './new-device'

vi.mock('./worker?worker&url', () => ({ default: '' }))

test('a new device answers before its databases are there, but never hides what was written', async () => {
  const rows = { columns: ['id'], values: ['1'] }
  const real: Connection = {
    open: async () => {},
    read: vi.fn(async () => rows),
    write: vi.fn(async () => {}),
  }
  let open = (_: Connection) => {}
  const connection = answerEarly(
    new Promise(resolve => {
      open = resolve
    }),
  )
  const read = (table: string) => connection.read('learner', `SELECT id FROM ${table}`, [])
  expect((await read('Note')).values).toEqual([])

  const written = connection.write('learner', [
    { sql: 'INSERT INTO Note(id) VALUES(?)', values: [] },
  ])
  // Awaiting this here would hang the test, since only `open(real)` below lets it settle.
  const late = read('Note')
  expect((await read('Card')).values).toEqual([])
  open(real)
  await written
  expect(await late).toBe(rows)
  await vi.waitFor(async () => expect(await read('Card')).toBe(rows))
})
