import { createCipheriv, createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { passwordValue } from './password'

/**
 * Computes the expected value with the platform's own functions: triple DES with three equal keys is
 * plain DES.
 */
function expected(account: string, password: string) {
  const key = createHash('md5').update(`${account.toLowerCase()}.${password}`).digest('hex')
  const cipher = createCipheriv('des-ede3', key.slice(0, 8).repeat(3), null)
  return cipher.update(password, 'utf8', 'base64') + cipher.final('base64')
}

test.each([
  ['Nguyen_92', 'a'],
  ['lan-anh', 'geheim12'],
  ['UPPER', 'Thirty1Letters2And3Digits4Long'],
  ['old', 'Mật khẩu ngày xưa'],
])('the password value of %s with %s', (account, password) => {
  expect(passwordValue(account, password)).toBe(expected(account, password))
})
