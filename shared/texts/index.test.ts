/*
 * Checks the messages in English, French and Vietnamese: their placeholders, plural forms, number
 * formats and escaping, and how the language is switched. The current language is state of the
 * module that all tests share, so tests switch it with setLanguage and await that before they read
 * texts. Expected strings are written out with their exact blanks, as French has non-breaking
 * ones.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { allMessages } from './all'
import { en } from './en'
import {
  counted,
  decimal,
  labelled,
  language,
  markupText,
  onLanguageChange,
  outOf,
  setLanguage,
  text,
} from './index'

// Returns the promise, so that the next test starts only when English, id 16, is back. Tests that
// never set a language rely on this.
afterEach(() => setLanguage(16))

test('every translation has a place for each argument that English has one for', () => {
  // Sorted, because a translation may name its arguments in another order. Repeated places count,
  // so "{0} {0}" differs from "{0}".
  const placesIn = (message: string) =>
    message
      .match(/\{\d\}/g)
      ?.sort()
      .join() ?? ''
  const missing = Object.entries(en).filter(([key, message]) =>
    Object.values(allMessages).some(
      other => placesIn(other[key as keyof typeof en]) !== placesIn(message),
    ),
  )
  expect(missing).toEqual([])
})

test('languages without messages of their own speak English', async () => {
  for (const [id, own, cancel] of [
    [62, 'vi', 'Huỷ bỏ'],
    [21, 'fr', 'Annuler'],
    [1, 'en', 'Cancel'],
  ] as const) {
    await setLanguage(id)
    expect([language(), text('cancel')]).toEqual([own, cancel])
  }
})

test('the language asked for last wins, however long the others load', async () => {
  const changed = vi.fn()
  const owner = new AbortController()
  onLanguageChange(changed, owner.signal)
  // All three calls start before any load has ended. French and Vietnamese then find that another
  // language is wanted, and English that it is already current, so no event is sent.
  await Promise.all([setLanguage(62), setLanguage(21), setLanguage(16)])
  expect(language()).toBe('en')
  expect(changed).not.toHaveBeenCalled()

  await setLanguage(62)
  // Aborting removes the listener, so only the change to Vietnamese is counted and not the one
  // back to English.
  owner.abort()
  await setLanguage(16)
  expect(changed).toHaveBeenCalledTimes(1)
})

test('arguments go in unchanged, blanks of the message stay', () => {
  expect(text('hello', '')).toBe('Hello ')
  // The argument is inserted by a function and in a single pass, so neither "$&" nor the "{0}"
  // within it is replaced.
  expect(text('hello', "<b>$& {0} $'</b>")).toBe("Hello <b>$& {0} $'</b>")
  // Marks around a name from right to left, so that it doesn't change the order of the words.
  expect(text('quickerOpponent', 'محمد')).toBe('\u2068محمد\u2069 was quicker')
})

test('words follow the number as each language counts', async () => {
  const said = () => [0, 1, 2].map(count => text('questionCount', count))
  expect(said()).toEqual(['0 questions', '1 question', '2 questions'])
  await setLanguage(21)
  // French treats 0 as singular, unlike English, and Vietnamese has one form for all numbers.
  expect(said()).toEqual(['0 question', '1 question', '2 questions'])
  await setLanguage(62)
  expect(said()).toEqual(['0 câu', '1 câu', '2 câu'])
})

test('labels, percentages and decimals are written as in each language', async () => {
  for (const [id, written] of [
    [16, 'Time: 4.5 s, 4.0, 64%'],
    [21, 'Temps\u00a0: 4,5 s, 4,0, 64\u00a0%'],
    [62, 'Thời gian: 4,5 s, 4,0, 64%'],
  ] as const) {
    await setLanguage(id)
    // At most two decimals and none required gives "4.5", while decimal(4) below asks for exactly
    // one and gives "4.0".
    const time = labelled(text('time'), `${decimal(4.5, 2, 0)} s`)
    expect([time, decimal(4), text('percent', 64)].join(', ')).toBe(written)
  }
})

test('large numbers are grouped as in each language, also in messages', async () => {
  for (const [id, written] of [
    [16, '93,456 exp, Like: 1,234, Like (1,234), 12/2,000, 1,234.5'],
    [
      21,
      '93\u202f456 exp, J’aime\u00a0: 1\u202f234, J’aime (1\u202f234), 12/2\u202f000, 1\u202f234,5',
    ],
    [62, '93.456 exp, Thích: 1.234, Thích (1.234), 12/2.000, 1.234,5'],
  ] as const) {
    await setLanguage(id)
    const like = text('like')
    const said = [
      text('experienceAmount', 93_456),
      labelled(like, 1234),
      counted(like, 1234),
      outOf(12, 2000),
      decimal(1234.5),
    ]
    expect(said.join(', ')).toBe(written)
  }
})

test('arguments of messages with markup can not add markup', () => {
  // Only the argument is escaped, "<" as its character code 60; the tags of the message itself
  // stay.
  expect(markupText('wrongAnswersRetry', '<i>')).toBe(
    'You have &#60;i&#62; wrong answers, <b><u>Try again now</u></b>',
  )
})
