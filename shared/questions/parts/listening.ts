import { wordsIn } from '../../basics/find-words'
import { randomInt } from '../../basics/random'
import { masteryLevel } from '../../learning/cards'
import type { Card } from '../../records'
import type { Deck } from './question'
import { askedSide, frontOf, isWord, type Side } from './sides'

/** Longer texts are hard to remember after hearing them. */
const mostWords = 7

/** Random for half of the short words that the learner knows a little. */
const isAskedByEar = (card: Card, { listening, random }: Pick<Deck, 'listening' | 'random'>) =>
  listening?.isOn === true &&
  masteryLevel(card) > 2 &&
  wordsIn(card.frontText).length <= mostWords &&
  randomInt(2, random) === 0

/** The most words of an expression, which is read aloud like a single word. */
const longestExpression = 3

/** The front of the card as text. In listening editions, the words of the content are read aloud, too. */
export function sideToRead(card: Card, { listening }: Pick<Deck, 'listening'>): Side {
  const side = askedSide(card)
  const isExpression = wordsIn(card.frontText).length <= longestExpression
  return listening && isExpression ? { ...side, language: frontOf(card).language } : side
}

/** The front of the card for a question. In listening editions, some words can only be heard. */
export function sideToAsk(card: Card, deck: Pick<Deck, 'listening' | 'random'>): Side {
  const side = sideToRead(card, deck)
  return isWord(card) && isAskedByEar(card, deck) ? { ...side, isHeard: true } : side
}

/** Whether the tiles of a matching game play the words instead of showing them. */
export const hasSpeakingTiles = isAskedByEar

/** In listening editions, one word in five is asked from the translation. */
export const isTurned = (card: Card, { listening, random }: Pick<Deck, 'listening' | 'random'>) =>
  listening !== undefined && isWord(card) && randomInt(5, random) === 3

/** The card with front and back swapped. */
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
