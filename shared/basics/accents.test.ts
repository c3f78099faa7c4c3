/*
 * Checks that a text and what people type to find it are reduced to the same letters.
 */
import { expect, it } from 'vitest'
import { plainLetters } from './accents'

// Unicode doesn't take "Đ" apart, so it needs the table of other letters. The Thai and Hindi rows
// show that vowel signs stay there.
it.each([
  ['Nguyễn Thị Ánh', 'nguyen thi anh'],
  ['Đường đến trường', 'duong den truong'],
  ['Ỳ ỷ ỹ ỵ', 'y y y y'],
  ['Élève, 12 × $3', 'eleve, 12 × $3'],
  ['Søren Strauß, Œuvres', 'soren strauss, oeuvres'],
  ['ครู', 'คร\u0e39'],
  ['किताब', 'किताब'],
  ['שָׁלוֹם', 'שלום'],
  ['Καλημέρα', 'καλημερα'],
  ['', ''],
])('finds %s by %s', (text, typed) => {
  expect(plainLetters(text)).toBe(typed)
})

it.each([
  ['हिन्दी', 'हिंदी'],
  ['كِتَاب', 'كتاب'],
  ['علی', 'علي'],
  ['แมว', 'เเมว'],
  ['سلام', 'ﺳﻼم'],
  ['בית־ספר', 'בית ספר'],
  ['پنج\u200cشنبه', 'پنجشنبه'],
  ['ラーメン', 'らーめん'],
  ['\u2068Ann\u2069', 'ann'],
  ['ΑΘΗΝΑ', 'Αθήνα'],
])('%s and %s are the same for a search', (one, other) => {
  expect(plainLetters(one)).toBe(plainLetters(other))
})
