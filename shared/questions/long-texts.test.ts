/*
 * Guards the text functions against input that would block the app. The first test feeds a million
 * characters of repeated fragments to each reader and compares the outcome, so that slow matching
 * shows up as a test that hardly ends. The second checks that `isDrawable` tells harmless long
 * markup from markup that is costly to draw.
 */
import { expect, test } from 'vitest'
import { withPictures } from '../basics/media'
import { isDrawable, plainText } from '../basics/plain-text'
import { plainForms, wordForm } from '../basics/words'
import { unpackCard } from '../learning/card-texts'
import { toPlain } from '../learning/own-cards'
import { tidyName } from '../people/checks'
import { Card } from '../records'
import { dictate } from './kinds/dictation'
import { isTypedRight } from './parts/typed'

const many = 1_000_000
/**
 * `repeat` drops the fraction, so the text can be a little shorter: 29 characters fit 34,482
 * times, which gives 999,978.
 */
const repeated = (text: string) => text.repeat(many / text.length)

/** Where the time grows with the square of the length, each of these takes minutes. */
test.each<[name: string, text: string, read: (text: string) => unknown, result?: unknown]>([
  ['tags without an end', repeated('<'), plainText],
  ['tags of a learner without an end', repeated('<a'), toPlain],
  ['pictures without an end', repeated('@PS@'), withPictures],
  [
    'older pictures without an end',
    repeated('<p align ="center"><img src="'),
    frontText => unpackCard(Card.create({ frontText })).frontText,
  ],
  ['invisible signs in a name', `a${repeated('\u200d')}b`, tidyName],
  ['signs without a letter', repeated('\u0301'), text => text.match(wordForm), null],
  ['a word of vowels', repeated('a'), text => plainForms(text)[0]],
  ['signs within a word', `a${repeated('!')}a`, text => dictate(text, '').answer],
  ['typed hyphens', repeated('a-'), text => isTypedRight([text], text, 16), true],
  ['typed blanks', repeated(' /'), text => isTypedRight([text], text, 16), true],
])('%s are read at once', (_, text, read, result = text) => {
  // A difference between such texts would take long to print.
  expect(read(text) === result).toBe(true)
})

test('markup that browsers draw for seconds is told from long pages', () => {
  // Cells, rows and paragraphs may stay open in HTML, so missing end tags alone must not count as
  // heavy.
  const page = `<p>One<br>two<img src="a.png">${'<table><tr><td><b>1</b><td>2</table>'.repeat(500)}`
  const links = '<a href="https://example.org/?a=1" title=\'"\'>a &lt; b</a>'.repeat(500)
  expect([page, links, 'x'.repeat(90_000)].filter(text => !isDrawable(text))).toEqual([])
  // Neither balanced tags nor a low depth is enough to pass: some of these close every tag, and
  // the paragraphs aren't nested at all. Others hide end tags in attributes, comments or a
  // textarea, where they close nothing.
  const heavy = [
    '<b>'.repeat(3000),
    '<i><b></b>'.repeat(1000),
    '<p>a</p>'.repeat(50_000),
    '</'.repeat(3000) + '<b>'.repeat(3000),
    '<b>'.repeat(3000) + '</b>'.repeat(3000),
    '<b></i>'.repeat(3000),
    '<b title="</b>">'.repeat(3000),
    '<b title="></b>">'.repeat(3000),
    '<!-- > </b> --><b>'.repeat(3000),
    '<b><textarea></b></textarea>'.repeat(3000),
  ]
  expect(heavy.filter(isDrawable)).toEqual([])
})
