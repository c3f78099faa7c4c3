/*
 * Sends cards and single texts through packing and unpacking. Damaged input, the length limit that
 * a card's texts share, and the conversion of older pictures are covered too.
 */
import { expect, test } from 'vitest'
import { Card } from '../records'
import { decompressor, unpackCard } from './card-texts'
import { compressText, packCard } from './pack-texts'

test('cards come out of their stored form as they went in', () => {
  const child = Card.create({ frontText: 'Câu hỏi', multiChoices: ['một', ''] })
  const card = Card.create({ frontText: 'Đọc', backTexts: ['x', 'y'], childCards: [child] })
  const packed = packCard(card)
  expect(packed.childCards[0]?.frontText).toMatch(/^@cp@/)
  // Packing twice must change nothing, or one unpacking would leave compressed text behind.
  expect(packCard(packed)).toEqual(packed)
  expect(unpackCard(packed)).toEqual(card)
  expect(unpackCard(card)).toEqual(card)
})

test('a text that can not be unpacked is empty, one of another program opens', () => {
  const texts = ['@cp@', 'plain', '@cp@BYUwNmD2Q===', '@cp@BYUwNm', '@cp@////']
  // All five texts share one decompressor; those that fail give empty texts and use up nothing of
  // its limit.
  expect(texts.map(decompressor())).toEqual(['', 'plain', 'hello', '', ''])
  expect(compressText('hello')).toBe('@cp@BYUwNmD2Q===')
})

test('long texts of any letters come out again', () => {
  // Scattered 16-bit units hardly repeat, while the sentence added below does. Together they have
  // 44,500 units, far below the limit.
  const letters = Array.from({ length: 30_000 }, (_, index) => (index * index * 7919) % 65_536)
  const text = String.fromCharCode(...letters) + 'A sentence that comes again. '.repeat(500)
  expect(decompressor()(compressText(text))).toBe(text)
})

test('a short text that stands for very many letters is cut off', () => {
  const packed = compressText('a'.repeat(1_200_000))
  expect(packed.length).toBeLessThan(4000)
  // The front is unpacked first and takes the whole million, so nothing is left for the two
  // choices.
  const card = unpackCard(Card.create({ frontText: packed, multiChoices: [packed, packed] }))
  expect([card.frontText, ...card.multiChoices].join('')).toHaveLength(1_000_000)
})

test('older pictures become marks, on the front alone', () => {
  const picture = '<p align ="center"><img src="x.png"></p>'
  // Two pictures around a word show that the match ends at the first closing tag and keeps "Cat".
  const card = unpackCard(Card.create({ frontText: `${picture}Cat${picture}`, backText: picture }))
  expect([card.frontText, card.backText]).toEqual(['@PS@x.png@PE@Cat@PS@x.png@PE@', picture])
})
