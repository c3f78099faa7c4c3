/*
 * Tests how texts are split into emoticons and plain text, and that each emoticon in the table has
 * its picture file.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { emoticons, offeredEmoticons, withEmoticons } from './emoticon-codes'

/**
 * Joins the parts into one string again, with the file name of a picture in brackets:
 * `images/emoticons/smile-big.png` becomes `[smile-big]`.
 */
const shown = (text: string) =>
  withEmoticons(text)
    .map(part =>
      typeof part === 'string' ? part : `[${part.picture.match(/([\w-]+)\.png/)?.[1]}]`,
    )
    .join('')

test('codes become pictures, where they stand alone, and all the rest stays text', () => {
  const cases = {
    'Hi :-) :)': 'Hi [smile] [smile]',
    '(santasmile)(santa)': '[santasmile][santa]',
    '=8-0 8-0': '[shock] [shock]',
    '<3 <b> (&)!': '[love] <b> [dog]!',
    '(y) :d': '(y) :d',
    ':\\ :-\\': '[thinking] [thinking]',
    'Is (A) or (B) right? (angel)': 'Is (A) or (B) right? [angel]',
    'x=(2+3), f(x)=3:4, 8-0.': 'x=(2+3), f(x)=3:4, [shock].',
    'Thanks:) See you!;-) Cảm ơn:-D(Y)': 'Thanks[smile] See you![wink] Cảm ơn[smile-big][good]',
    'Answer:D or 1:D?': 'Answer:D or 1:D?',
    'a:(b+c), for (;;) x<3 EU:s C:\\': 'a:(b+c), for (;;) x<3 EU:s C:\\',
    '': '',
  }
  for (const [text, expected] of Object.entries(cases)) expect(shown(text)).toBe(expected)
  // A further code for a known picture raises only the first number; a new picture raises both.
  expect(emoticons).toHaveLength(91)
  expect(offeredEmoticons).toHaveLength(68)
  // The table says `.png`, but the file looked for is the `.svg` of the same name.
  for (const { picture } of emoticons) {
    expect(existsSync(`public/${picture.replace('.png', '.svg')}`), picture).toBe(true)
  }
})
