import { randomInt } from '../../model/basics/random'
import { masteryLevel } from '../../model/learning/cards'
import type { Card } from '../../model/records'
import type { Deck } from './kind'
import { askedSide, isWord, type Side } from './sides'

/** Longer texts are hard to keep in mind. */
const mostWords = 7

/** By chance half of the words that are known a little. */
const isAskedByEar = (card: Card, { listening, random }: Pick<Deck, 'listening' | 'random'>) =>
  listening?.isOn === true &&
  masteryLevel(card) > 2 &&
  card.frontText.split(/\s+/).length <= mostWords &&
  randomInt(2, random) === 0

/** The front as a question asks it, where words are learnt by ear sometimes by its sound alone. */
export function sideToAsk(card: Card, deck: Pick<Deck, 'listening' | 'random'>): Side {
  const side = askedSide(card)
  return isWord(card) && isAskedByEar(card, deck) ? { ...side, isHeard: true } : side
}

/** Whether the tiles of a grid speak in place of showing the words. */
export const hasSpeakingTiles = isAskedByEar

/** One word in five is asked backwards where words are learnt by ear. */
export const isTurned = (card: Card, { listening, random }: Pick<Deck, 'listening' | 'random'>) =>
  listening !== undefined && isWord(card) && randomInt(5, random) === 3

/** The card with its sides exchanged. */
export const turned = (card: Card): Card => ({
  ...card,
  frontText: card.backText,
  frontImage: card.backImage,
  frontHint: '',
  frontSound: '',
  frontLanguage: card.backLanguage,
  backText: card.frontText,
  backImage: '',
  backHint: card.frontHint,
  backSound: card.frontSound,
  backLanguage: card.frontLanguage,
})
