/*
 * Checks which marks make a text a formula, and that a lone price or braces don't.
 */
import { expect, test } from 'vitest'
import { isMath } from './is-math'

test.each([
  ['$x^{2}$', true],
  ['$\\alpha$', true],
  ['\\(\\sum a_i\\)', true],
  ['\\[a\\]', true],
  ['<math><mi>x</mi></math>', true],
  ['It costs $5', false],
  ['{a} and {b}', false],
  [undefined, false],
])('%s', (text, expected) => {
  expect(isMath(text)).toBe(expected)
})
