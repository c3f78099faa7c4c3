import { expect, test } from 'vitest'
import { isEmail, isUserName } from './checks'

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
