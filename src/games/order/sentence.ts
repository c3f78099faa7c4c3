import type { Card } from '../../model/records'
import { isWord } from '../engine/sides'

/** What stands for a missing word, in the order in which it is looked for. */
const gaps = [/-{2,}/, /…+/, /＿{2,}/, /_( _+)+/, /_{2,}/, /\.{2,}/, /\.( \.+)+/]

const wordCount = (text: string) => (text.trim() ? text.trim().split(/\s+/).length : 0)

/** A whole sentence of the card: its front, or the longer example, with the answer in the gap. */
export function sentenceOf(card: Card): string {
  const { backHint, backText, frontHint, frontText } = card
  let text = wordCount(frontText) < 3 && isWord(card) ? backHint : frontText
  if (text.length < frontHint.length) text = frontHint
  const gap = gaps.find(gap => gap.test(text))
  if (gap) text = text.replace(gap, () => ` ${backText} `)
  return text
    .replace(/<[^>]*>/g, ' ')
    .replace(/\(.*?\)/g, '')
    .replace(/\.+/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/ (?=[?!,;:])/g, '')
    .trim()
}

/** Whether the card has more to order than a few words, and no picture among them. */
export const hasSentence = ({ frontText, frontHint }: Card) =>
  !frontText.includes('@PS@') && [frontText, frontHint].some(text => wordCount(text) > 3)
