/*
 * Feeds links, push messages and reminder data to the three pure readers of the shell, with no
 * window or plug-in involved.
 */
import { expect, test } from 'vitest'
import { cameWhileOpen, readSharedQuestion, viewOf } from './shell'

test.each([
  ['vek://question12-34database2gametype3', ['12', '34'], 2, 3],
  ['question12database1gametype17', ['12'], 1, 17],
  ['https://a.example/?question12database1gametype3&fbclid=x1', ['12'], 1, 3],
])('%s names questions', (link, cardIds, databaseCode, gameType) => {
  expect(readSharedQuestion(link)).toEqual({ cardIds, databaseCode, gameType })
})

// A lone hyphen splits into two empty ids, which are dropped, and the `x` after the last digit
// breaks the match.
test.each([
  '',
  'question12database1',
  'questionabcdatabase1gametype3',
  'question-database1gametype3',
  'question12database1gametype3x',
])('"%s" names none', link => {
  expect(readSharedQuestion(link)).toBeUndefined()
})

test('a push message counts when it comes while the app is open and holds an object', () => {
  const additionalData = { foreground: true }
  const message = { message: '{"a":1}', additionalData }
  // The message counts both as an object and as its JSON text.
  expect([message, JSON.stringify(message)].map(cameWhileOpen)).toEqual([true, true])
  for (const other of [
    { message: 'plain text', additionalData },
    { message: '{"a":1}' },
    { message: '{"a":1}', additionalData: { foreground: false } },
    'no object',
    undefined,
  ]) {
    expect(cameWhileOpen(other)).toBe(false)
  }
})

test('a reminder names its screen in its data', () => {
  const data = ['{"view":"calendar","date":5}', '{"view":7}', '[]', 'x', undefined]
  // A number as view, an array, invalid JSON and missing data all give an empty string.
  expect(data.map(viewOf)).toEqual(['calendar', '', '', '', ''])
})
