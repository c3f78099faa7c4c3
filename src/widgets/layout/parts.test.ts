import { expect, test } from 'vitest'
import { Parts } from './parts'

const upTo = (end: number, from = 0) =>
  Array.from({ length: end - from }, (_, index) => from + index)

test('rows stay in their parts while a list grows and changes', () => {
  const parts = new Parts<number>(row => row)
  const partOf = (rows: readonly number[]) => {
    const divided = parts.divide(rows)
    expect(divided.flatMap(part => part.rows)).toEqual(rows)
    return new Map(divided.flatMap(({ id, rows }) => rows.map(row => [row, id] as const)))
  }
  let before = partOf(upTo(10))
  const moved = (rows: readonly number[]) => {
    const after = partOf(rows)
    const changed = rows.filter(row => before.has(row) && before.get(row) !== after.get(row))
    before = after
    return changed
  }
  for (let end = 20; end <= 130; end += 10) expect(moved(upTo(end))).toEqual([])
  expect(new Set(before.values()).size).toBe(4)
  // New messages, a deleted one at the start of a part, and a conversation that comes to the top.
  expect(moved(upTo(130, -50))).toEqual([])
  expect(moved(upTo(130, -50).filter(row => row !== 40))).toEqual([])
  expect(moved([80, ...upTo(130, -50).filter(row => row !== 40 && row !== 80)])).toEqual([80])
  // After a reload, only the first page is there.
  expect(moved([80, -50, -49])).toEqual([])
  expect(partOf([]).size).toBe(0)
  expect(partOf(upTo(90)).get(89)).toBeGreaterThan(0)
})
