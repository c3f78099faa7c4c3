/*
 * Runs whole phrases through the folding, among them letters such as ỳ, Ỷ, ç and ñ that must come
 * out unchanged.
 */
import { expect, test } from 'vitest'
import { foldAccents } from './accents'

test.each([
  ['Tiếng Việt', 'Tieng Viet'],
  ['Đúng ĐỒNG đường', 'Dung DONG duong'],
  ['Hữu Ơn Ước Ăn Ũ Ĩ', 'Huu On Uoc An U I'],
  ['Ỳ Ỹ ỳ Ỷ ỹ', 'Y Y ỳ Ỷ ỹ'],
  ['façade, año 12!', 'façade, año 12!'],
])('%s folds to %s', (text, folded) => {
  expect(foldAccents(text)).toBe(folded)
})
