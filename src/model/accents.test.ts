import { expect, test } from 'vitest'
import { foldAccents } from './accents'

test.each([
  ['Tiếng Việt', 'Tieng Viet'],
  ['Đúng ĐỒNG đường', 'Dung DONG duong'],
  ['Hữu Ơn Ước Ăn Ũ Ĩ ỳ', 'Huu On Uoc An U I y'],
  ['façade, año 12!', 'facade, ano 12!'],
])('%s is found as %s', (text, folded) => {
  expect(foldAccents(text)).toBe(folded)
})
