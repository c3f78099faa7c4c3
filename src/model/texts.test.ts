/*
 * Worked cases for folding accents, making local ids from the clock and ordering dotted version
 * numbers.
 */
import { expect, test } from 'vitest'
import { foldAccents } from './accents'
import { newLocalId } from './local-ids'
import { isNewerVersion } from './versions'

// Folding is partial: Ỳ and Ỹ become Y, but ỳỹỵ, ç and ñ stay.
test.each([
  ['Tiếng Việt', 'Tieng Viet'],
  ['Đúng ĐỒNG đường', 'Dung DONG duong'],
  ['Hữu Ơn Ước Ăn Ũ Ĩ', 'Huu On Uoc An U I'],
  ['ỲỸ ỳỹỵ', 'YY ỳỹỵ'],
  ['façade, año 12!', 'façade, año 12!'],
])('%s is found as %s', (text, folded) => {
  expect(foldAccents(text)).toBe(folded)
})

test('ids made in the same millisecond differ, also when the clock goes back', () => {
  const now = Date.now() + 1000
  // A time not after the last id gives that id plus one, so now - 500 in third place gives now +
  // 2.
  const ids = [now, now, now - 500, now + 5].map(newLocalId)
  expect(ids).toEqual([now, now + 1, now + 2, now + 5].map(String))
})

test.each([
  ['1.1.10', '1.1.6', true],
  ['1.1.6', '1.1.10', false],
  ['1.1.6', '1.1.6', false],
  ['2', '1.9.9', true],
  ['1.1', '1.1.0', false],
])('%s after %s: %s', (version, than, newer) => {
  expect(isNewerVersion(version, than)).toBe(newer)
})
