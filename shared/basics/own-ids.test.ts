/*
 * Checks that new ids are distinct and recognised.
 */
import { expect, test } from 'vitest'
import { isOwnId, newOwnId } from './own-ids'

test('own ids differ from each other, and from all that others give out', () => {
  const ids = Array.from({ length: 1000 }, newOwnId)
  expect(new Set(ids).size).toBe(ids.length)
  expect(ids.every(isOwnId)).toBe(true)
  // The last two are the neighbours of the range: 2^61 - 1 and 2^61 + 2^62.
  const others = ['1767000000000', '4782475343560704', '2305843009213693951', '6917529027641081856']
  expect(['', '-1', ...others, String(2n ** 63n - 1n)].some(isOwnId)).toBe(false)
})
