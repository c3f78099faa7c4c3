/*
 * Checks the sorted list of languages against the flag images on disk, and that full web addresses
 * pass through unchanged. The path "public" is relative, so the tests must run from the directory
 * that contains it.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { pictureAddress } from '../../src/core/picture-address'
import { languages } from './languages'

test('offered languages stand in the order in which people read them and each has its flag', () => {
  const names = languages.map(language => language.languageName)
  // Comparing by character codes would put "Čeština" after "Türkçe".
  expect(names.slice(3, 6)).toEqual(['Català', 'Čeština', 'Dansk'])
  expect(names.slice(-3)).toEqual(['中文', '日本語', '繁體中文'])
  expect(names).toHaveLength(50)
  expect(
    languages.filter(language => !existsSync(`public${pictureAddress(language.image)}`)),
  ).toEqual([])
})

test('addresses of other places are left alone', () => {
  expect(pictureAddress('https://example.org/images/a.png')).toBe(
    'https://example.org/images/a.png',
  )
})
