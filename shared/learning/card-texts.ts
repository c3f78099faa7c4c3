import { markPicture } from '../basics/picture-marks'
import type { Card } from '../records'
import { unpack } from './unpack'

/** The prefix of compressed texts. A database can contain both compressed and plain texts. */
export const mark = '@cp@'

/** In characters: some hundred pages. */
const longest = 1_000_000

/**
 * Returns a function that decompresses the texts of one card or topic. Anybody can write a short text that becomes
 * very long, so what they have together is cut off.
 */
export function decompressor() {
  let left = longest
  return (text: string) => {
    if (!text.startsWith(mark)) return text
    const decompressed = unpack(text.slice(mark.length), left)
    left -= decompressed.length
    return decompressed
  }
}

/** Decompresses the texts of a card and its child cards. */
export function unpackCard(card: Card): Card {
  const unpacked = withTexts(card, decompressor())
  return { ...unpacked, frontText: markPictures(unpacked.frontText) }
}

/** Changes the texts of a card and its child cards. */
export const withTexts = (card: Card, change: (text: string) => string): Card => ({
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
  text.replace(
    /<p align ="center"><img src="(.*?)("><\/p>|$)/gs,
    (whole, path: string, end: string) => (end ? markPicture(path) : whole),
  )
