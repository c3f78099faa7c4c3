import LZString from 'lz-string'
import type { Card } from '../records'

/** Marks a text that is stored compressed; texts with and without it lie side by side. */
const mark = '@cp@'

export const compressText = (text: string) =>
  text.startsWith(mark) ? text : mark + LZString.compressToBase64(text)

export const decompressText = (text: string) =>
  text.startsWith(mark) ? (LZString.decompressFromBase64(text.slice(mark.length)) ?? '') : text

/** The card, and the questions of a passage, as they are stored and sent. */
export const packCard = (card: Card): Card => withTexts(card, compressText)

/** The card, and the questions of a passage, as people read them. */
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

/** Cards hold markup; what people type is plain text, whose lines stay lines. */
export const toMarkup = (text: string) =>
  text.replace(/\r\n?/g, '\n').replace(/[&<>\n]/g, char => entities[char]!)

/** Older texts hold a picture as markup of their own, where later ones have marks. */
const markPictures = (text: string) =>
  text.replace(/<p align ="center"><img src="(.*?)"><\/p>/gs, '@PS@$1@PE@')
