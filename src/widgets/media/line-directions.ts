import { plainText } from '../../../shared/basics/plain-text'
import { rightToLeft } from '../../../shared/texts'
import { directionOf } from '../../../shared/texts/direction'

/** These signs aren't seen, but count as the first letter of a line. */
const marks = { ltr: '\u200e', rtl: '\u200f' }

const lineEnd = /(<(?:br|\/?(?:d[dlt]|div|h\d|li|ol|p|table|t[dhr]|ul))\b[^<>]*>)/i

/** Gives each line of a markup the direction of its language where browsers would choose another. */
export function directLines(markup: string, language: string) {
  if (!language || !rightToLeft.test(markup)) return markup
  const directed = (line: string) => {
    const text = plainText(line)
    const direction = directionOf(text, language)
    return direction === directionOf(text) ? line : marks[direction] + line
  }
  return markup
    .split(lineEnd)
    .map((part, index) => (index % 2 ? part : directed(part)))
    .join('')
}
