import LZString from 'lz-string'
import type { Card } from '../records'

/** The prefix of compressed texts. A database can contain both compressed and plain texts. */
const mark = '@cp@'

export const compressText = (text: string) =>
  text.startsWith(mark) ? text : mark + LZString.compressToBase64(text)

export const decompressText = (text: string) =>
  text.startsWith(mark) ? (LZString.decompressFromBase64(text.slice(mark.length)) ?? '') : text

/** Compresses the texts of a card and its child cards for storage and transfer. */
export const packCard = (card: Card): Card => withTexts(card, compressText)

/** Decompresses the texts of a card and its child cards. */
export function unpackCard(card: Card): Card {
  const unpacked = withTexts(card, decompressText)
  return { ...unpacked, frontText: markPictures(unpacked.frontText) }
}

const withTexts = (card: Card, change: (text: string) => string): Card => ({
  ...card,
  frontText: change(card.frontText),
  backText: change(card.backText),
  backTexts: card.backTexts.map(change),
  multiChoices: card.multiChoices.map(change),
  childCards: card.childCards.map(child => withTexts(child, change)),
})

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '\n': '<br>' }

/** Converts text typed by people to HTML, and keeps the line breaks. */
export const toMarkup = (text: string) =>
  text.replace(/\r\n?/g, '\n').replace(/[&<>\n]/g, char => entities[char]!)

/** Older texts contain pictures as HTML; this converts them to the current format. */
const markPictures = (text: string) =>
  text.replace(/<p align ="center"><img src="(.*?)"><\/p>/gs, '@PS@$1@PE@')
