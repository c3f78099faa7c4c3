import { hasPicture } from '../../basics/picture-marks'
import { withoutTags } from '../../basics/plain-text'
import type { Card } from '../../records'
import { isWord } from '../parts/sides'

/** Notations for a gap in a sentence; the first match is used. */
const gaps = [/-{2,}/, /…+/, /＿{2,}/, /_( _+)+/, /_{2,}/, /\.{2,}/, /\.( \.+)+/]

const wordCount = (text: string) => (text.trim() ? text.trim().split(/\s+/).length : 0)

/** The sentence to be ordered: the front or the longer example, with the answer filled into the gap. */
export function sentenceOf(card: Card): string {
  const { backHint, backText, frontHint, frontText } = card
  let text = wordCount(frontText) < 3 && isWord(card) ? backHint : frontText
  if (text.length < frontHint.length) text = frontHint
  const gap = gaps.find(gap => gap.test(text))
  if (gap) text = text.replace(gap, () => ` ${backText} `)
  return withoutTags(text)
    .replace(/\(.*?\)/g, '')
    .replace(/\.+/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/ (?=[?!,;:])/g, '')
    .trim()
}

/** In characters. The patterns above would need too long for much longer texts. */
const longest = 1000

/** Whether the card has text of more than three words and no picture in it. */
export const hasSentence = ({ backText, frontText, frontHint }: Card) =>
  !hasPicture(frontText) &&
  [backText, frontText, frontHint].every(({ length }) => length <= longest) &&
  [frontText, frontHint].some(text => wordCount(text) > 3)
