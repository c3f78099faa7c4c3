import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { pictureAddress } from '../../src/core/picture-address'
import { languages } from './languages'

test('offered languages stand in code-unit order and each has its flag', () => {
  const names = languages.map(language => language.languageName)
  expect(names.slice(0, 3)).toEqual(['Afrikaans', 'Azərbaycanca', 'Bahasa Melayu'])
  expect(names.slice(-3)).toEqual(['台湾', '日本語', '한국어'])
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
