import LZString from 'lz-string'
import type { Card } from '../records'
import { mark, withTexts } from './card-texts'

export const compressText = (text: string) =>
  text.startsWith(mark) ? text : mark + LZString.compressToBase64(text)

/** Compresses the texts of a card and its child cards for storage and transfer. */
export const packCard = (card: Card): Card => withTexts(card, compressText)
