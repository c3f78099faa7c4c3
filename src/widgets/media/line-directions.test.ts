/*
 * Checks that `directLines` puts an invisible direction mark before a line only where needed, and
 * stays fast on broken markup.
 */
import { expect, test } from 'vitest'
import { directLines } from './line-directions'

const [toRight, toLeft] = ['\u200e', '\u200f']

test.each([
  ['an English question about an Arabic word', 'كتاب means …?', 'en-US', `${toRight}كتاب means …?`],
  [
    'an Arabic sentence with a foreign name',
    'iPhone هو هاتف.',
    'ar-SA',
    `${toLeft}iPhone هو هاتف.`,
  ],
  ['each line by itself', 'ספר = book<br>ספר', 'en-US', `${toRight}ספר = book<br>ספר`],
  ['not the letters of tags', '<b>ספר</b>&nbsp;(1)', 'en-US', '<b>ספר</b>&nbsp;(1)'],
  ['a text whose language is not known', 'كتاب means …?', '', 'كتاب means …?'],
])('%s', (_, markup, language, directed) => {
  expect(directLines(markup, language)).toBe(directed)
})

test('thousands of open tags take no time', () => {
  // No `<p` is ever closed, so all of it is one line, and the result is longer by a single mark.
  const markup = 'ש<p'.repeat(30_000)
  expect(directLines(markup, 'en')).toHaveLength(markup.length + 1)
})
