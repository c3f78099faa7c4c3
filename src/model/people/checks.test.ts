/*
 * Tries addresses and user names against their patterns, then `tidyName` on names with invisible
 * signs.
 */
import { expect, test } from 'vitest'
import { isEmail, isUserName, tidyName } from './checks'

// The last address has 183 characters, within the limit of 254, so its final `!` is what fails.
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

// Joiners vanish among blanks but stay inside a word or an emoji.
test.each([
  ['\u200b \u3164\u2800\u200d', ''],
  ['\u202eAnn\u202c  Lee\n', 'Ann Lee'],
  ['می\u200cخواهم', 'می\u200cخواهم'],
  ['Mai 👩\u200d🔬 ❤\ufe0f', 'Mai 👩\u200d🔬 ❤\ufe0f'],
])('the name %j shows as %j', (name, shown) => {
  expect(tidyName(name)).toBe(shown)
})
