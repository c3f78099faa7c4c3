import { expect, test } from 'vitest'
import { isTypedRight } from './typed'

test.each([
  ['New York', ' new  york. ', true],
  ['New\u00a0York', 'New York', true],
  ['its', 'it’s', true],
  ['crâne', 'cra\u0302ne', true],
  ['crâne', 'crane', false],
  ['hóa học', 'hoá học', true],
  ['hoá học', 'hóa học', true],
  ['khoẻ', 'khỏe', true],
  ['thủy', 'thuỷ', true],
  ['hóa', 'hoa', false],
  ['hóa', 'hòa', false],
  ['Işık', 'ışık', true],
  ['İzmir', 'izmir', true],
  ['sıkı', 'siki', false],
  ['كِتَاب', 'كتاب', true],
  ['שָׁלוֹם', 'שלום', true],
  ['สวัสดี', 'สวสด', false],
  ['colour / color', 'Color', true],
  ['a/b', 'a', false],
  ['a/b', 'A/B', true],
])('"%s" typed as "%s": %s', (expected, typed, right) => {
  expect(isTypedRight(expected, typed)).toBe(right)
})
