/*
 * Checks the fixed version and variant digits of ids, and that 200 ids with the same time still
 * differ.
 */
import { expect, test } from 'vitest'
import { newUuid } from './uuid'

test('ids have the form that other devices know, and never repeat', () => {
  const ids = Array.from({ length: 200 }, () => newUuid(42))
  for (const id of ids) {
    expect(id).toMatch(/^[\dA-F]{8}-[\dA-F]{4}-4[\dA-F]{3}-[89AB][\dA-F]{3}-[\dA-F]{12}-42$/)
  }
  expect(new Set(ids).size).toBe(ids.length)
})
