import type { Card, Face } from './records'

/** The answer to show where only one fits. */
export const answerText = ({ backTexts, backText }: Card) => backTexts[0] ?? backText

/** Some content says "null" where there is nothing. */
export const faceText = (text: string) => (text.toLowerCase() === 'null' ? '' : text)

/** Some faces hold their picture in the text. */
export const faceImage = ({ image, text }: Face) =>
  image || (text.includes('data:image/') ? text : '')
