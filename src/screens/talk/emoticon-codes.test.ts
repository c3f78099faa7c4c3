import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { emoticons, offeredEmoticons, withEmoticons } from './emoticon-codes'

const shown = (text: string) =>
  withEmoticons(text)
    .map(part =>
      typeof part === 'string' ? part : `[${part.picture.match(/([\w-]+)\.png/)?.[1]}]`,
    )
    .join('')

test('codes become pictures, the longest first, and all the rest stays text', () => {
  const cases = {
    'Hi :-) :)': 'Hi [smile] [smile]',
    '(santasmile)(santa)': '[santasmile][santa]',
    '=8-0 8-0': '[shock] [shock]',
    '<3<b>(&)</b>': '[love]<b>[dog]</b>',
    '(y) :d': '(y) :d',
    ':\\ :-\\': '[thinking] [thinking]',
    '': '',
  }
  for (const [text, expected] of Object.entries(cases)) expect(shown(text)).toBe(expected)
  expect(emoticons).toHaveLength(91)
  expect(offeredEmoticons).toHaveLength(68)
  for (const { picture } of emoticons) {
    expect(existsSync(`public/${picture.replace('.png', '.svg')}`), picture).toBe(true)
  }
})
