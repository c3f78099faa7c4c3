import { expect, test } from 'vitest'
import { Card } from '../records'
import { compressText, decompressText, packCard, unpackCard } from './card-texts'

test('cards come out of their stored form as they went in', () => {
  const child = Card.create({ frontText: 'Câu hỏi', multiChoices: ['một', ''] })
  const card = Card.create({ frontText: 'Đọc', backTexts: ['x', 'y'], childCards: [child] })
  const packed = packCard(card)
  expect(packed.childCards[0]?.frontText).toMatch(/^@cp@/)
  expect(packCard(packed)).toEqual(packed)
  expect(unpackCard(packed)).toEqual(card)
  expect(unpackCard(card)).toEqual(card)
})

test('a text that can not be unpacked is empty, one of another program opens', () => {
  expect([decompressText('@cp@'), decompressText('plain')]).toEqual(['', 'plain'])
  expect(compressText('hello')).toBe('@cp@BYUwNmD2Q===')
  expect(decompressText('@cp@BYUwNmD2Q===')).toBe('hello')
})

test('older pictures become marks, on the front alone', () => {
  const picture = '<p align ="center"><img src="x.png"></p>'
  const card = unpackCard(Card.create({ frontText: `${picture}Cat${picture}`, backText: picture }))
  expect([card.frontText, card.backText]).toEqual(['@PS@x.png@PE@Cat@PS@x.png@PE@', picture])
})
