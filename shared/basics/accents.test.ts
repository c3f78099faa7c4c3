import { expect, it } from 'vitest'
import { plainLetters } from './accents'

it.each([
  ['Nguyễn Thị Ánh', 'nguyen thi anh'],
  ['Đường đến trường', 'duong den truong'],
  ['Ỳ ỷ ỹ ỵ', 'y y y y'],
  ['Élève, 12 × $3', 'eleve, 12 × $3'],
  ['Søren Strauß, Œuvres', 'soren strauss, oeuvres'],
  ['ครู', 'คร\u0e39'],
  ['किताब', 'किताब'],
  ['كِتَاب', 'كتاب'],
  ['שָׁלוֹם', 'שלום'],
  ['', ''],
])('finds %s by %s', (text, typed) => {
  expect(plainLetters(text)).toBe(typed)
})
