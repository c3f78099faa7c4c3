/*
 * Tries addresses, user names and shown names that pass and that fail, and compares tidied names
 * sign by sign.
 */
import { expect, test } from 'vitest'
import { isEmail, isPlainName, isUserName, tidyName } from './checks'

// The last address has 183 signs, within the limit of 254, so it fails because of its final sign.
test.each([
  ['a.b-c_d@mail.example.com', true],
  ['a+exam@mail.com', true],
  ["o'brien@school.ie", true],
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

test('what reads like a message, or names a number or an address, is no plain name', () => {
  // The year passes because a number needs five digits, and the initials because a dot needs two
  // letters on both sides to count.
  const names = ['Nguyễn Thị Ánh', "J. R. O'Neill-Smith", 'Lan 2008 🌸', '山田']
  expect(names.filter(name => !isPlainName(name))).toEqual([])
  const texts = [
    'Your account is locked: call us',
    'Call 09 00-12 3',
    'See evil.com',
    'a'.repeat(41),
  ]
  expect(texts.filter(isPlainName)).toEqual([])
})

// Joiners stay inside words and emojis. In the first name the joiner follows a blank, so it is
// removed too.
test.each([
  ['\u200b \u3164\u2800\u200d', ''],
  ['\u202eAnn\u202c  Lee\n', 'Ann Lee'],
  ['می\u200cخواهم', 'می\u200cخواهم'],
  ['Mai 👩\u200d🔬 ❤\ufe0f', 'Mai 👩\u200d🔬 ❤\ufe0f'],
])('the name %j shows as %j', (name, shown) => {
  expect(tidyName(name)).toBe(shown)
})
