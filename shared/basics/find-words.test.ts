/*
 * Checks how texts are split, with blanks and without.
 */
import { expect, test } from 'vitest'
import { findWords, wordsIn } from './find-words'
import { wordForm } from './words'

test.each([
  ['A T-shirt, isn’t it?', ['A', 'T-shirt,', 'isn’t', 'it?']],
  ['  \n', []],
  ['ฉันไปโรงเรียนทุกวัน', ['ฉัน', 'ไป', 'โรงเรียน', 'ทุก', 'วัน']],
  ['さくら田中', ['さくら', '田中']],
  ['我们学习中文。Hello!', ['我们', '学习', '中文', 'Hello']],
  ['나는 매일 공부합니다.', ['나는', '매일', '공부합니다.']],
])('the words of "%s"', (text, words) => expect(wordsIn(text)).toEqual(words))

test('words are found in their places', () => {
  const text = '“Isn’t” 猫が好き?'
  const found = [...findWords(text, wordForm)]
  expect(found.map(({ word }) => word)).toEqual(['Isn’t', '猫', 'が', '好き'])
  // The segmenter counts from the start of each piece, not of the text, so a forgotten offset
  // would show here.
  for (const { word, index } of found) expect(text.slice(index).startsWith(word)).toBe(true)
})
