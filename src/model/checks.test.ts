/*
 * Checks the forms of addresses, user names and ids, then shuffling and random ranges. Functions
 * that take a random source get a fixed one here, which makes their results exact.
 */
import { expect, test } from 'vitest'
import { isEmail, isUserName } from './checks'
import { randomBetween, shuffled } from './random'
import { newUuid } from './uuid'

test.each([
  ['a.b-c_d@mail.example.com', true],
  ['a@b', false],
  ['a b@mail.com', false],
  ['@mail.com', false],
  [`${'a'.repeat(60)}@${'a'.repeat(60)}.${'a'.repeat(60)}!`, false],
])('%s is an address: %s', (address, expected) => {
  expect(isEmail(address)).toBe(expected)
})

test('user names are 4 to 30 plain signs', () => {
  const names = ['ab_c', 'abc', 'with blank', 'x'.repeat(31), 'é-name']
  expect(names.map(isUserName)).toEqual([true, false, false, false, false])
})

test('ids have the form that other devices know, and never repeat', () => {
  const ids = Array.from({ length: 200 }, () => newUuid(42))
  for (const id of ids) {
    expect(id).toMatch(/^[\dA-F]{8}-[\dA-F]{4}-4[\dA-F]{3}-[89AB][\dA-F]{3}-[\dA-F]{12}-42$/)
  }
  // A set drops duplicates, so its size falls short as soon as one id repeats.
  expect(new Set(ids).size).toBe(ids.length)
})

test('a shuffled list keeps its elements and leaves the original alone', () => {
  const list = [1, 2, 3, 4, 5]
  // With 0 each time, every step from the end swaps with the first place: 5 2 3 4 1, then 4 2 3 5
  // 1, 3 2 4 5 1 and 2 3 4 5 1.
  expect(shuffled(list, () => 0)).toEqual([2, 3, 4, 5, 1])
  expect(list).toEqual([1, 2, 3, 4, 5])
  // Both ends count, so there are 15 values: 0.5 gives 16 + 7 = 23, and 0.999 gives 16 + 14 = 30.
  expect([0, 0.5, 0.999].map(value => randomBetween(16, 30, () => value))).toEqual([16, 23, 30])
})
