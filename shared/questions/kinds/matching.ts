/*
 * Builds grids of paired tiles and judges the taps on them. make collects candidates, lets
 * differentPairs drop those that could be confused, and hands the rest to matchingQuestion, which
 * turns each card into two tiles. Nothing is stored between taps: judge replays the whole list
 * through play each time and has no verdict until the grid is won or lost.
 */
import { shuffled } from '../../basics/random'
import { isPassage, needsChoices } from '../../learning/cards'
import type { Card } from '../../records'
import { GameType } from '../../records/codes'
import type { Id } from '../../records/fields'
import { hasSpeakingTiles } from '../parts/listening'
import { cardsOf, type QuestionData } from '../parts/question'
import {
  allRightAnswers,
  answerKey,
  frontOf,
  isBlank,
  questionKey,
  rightAnswers,
  type Side,
  skillOf,
} from '../parts/sides'
import type { Kind } from './kind'
import { play } from './matching-grid'

/**
 * Two tiles are partners when their cardId is the same; their positions say nothing about it.
 */
export interface Tile {
  cardId: Id
  side: Side
}

export interface MatchingQuestion extends QuestionData {
  kind: 'matching'
  /** Two tiles for each card. */
  tiles: readonly Tile[]
}

/**
 * In characters, and for the front only; the length of the answer isn't limited.
 */
const longestText = 200
/** With fewer cards, all grids would look the same. */
const fewestCards = 5

/** The response lists the positions of all tapped tiles in order. */
export const matching: Kind<MatchingQuestion, readonly number[]> = {
  label: 'gameMatching',
  gameType: GameType.matching,
  mix: { icon: 'matching', levels: [1, 2, 3, 4] },
  inTime: [3, 5],
  goesOn: false,
  repeats: true,
  owns: () => false,

  make(card, deck) {
    const { cards, waiting, percent, isMixed, random } = deck
    if (cards.length < fewestCards || needsChoices(card)) return undefined
    // A percent of 71 gives four pairs, 70 gives three and 30 gives two.
    const count = percent > 70 ? 4 : percent > 30 ? 3 : 2
    // Cards of other lists would be easy to tell apart.
    const others = isMixed
      ? waiting.filter(({ parentId }) => parentId === card.parentId)
      : [...waiting, ...cards]
    // The asked card goes first because the first of two similar cards wins. A card that is in
    // both lists is dropped the second time, as its keys are taken by then.
    const pairs = differentPairs([card, ...others].filter(isShort)).slice(0, count)
    // The asked card itself may have been filtered out, for example for a blank side. A grid
    // without it would not ask it.
    if (pairs.length < 2 || pairs[0] !== card) return undefined
    return matchingQuestion(pairs, GameType.matching, random, hasSpeakingTiles(card, deck))
  },

  judge(question, taps) {
    const { isOver, results } = play(question, taps)
    if (!isOver) return undefined
    const asked = cardsOf(question).filter(({ id }) => results.has(id!))
    // A grid that is lost is never right, since play marks the card of the tap after the last try
    // as wrong.
    return {
      right: [...results.values()].every(Boolean),
      results: asked.map(card => ({
        card,
        right: results.get(card.id!) === true,
        skill: skillOf(card),
      })),
    }
  },

  explain: () => ({ answer: '', why: '', words: [] }),
}

/**
 * Expects at least one card, and a right answer on each, or a front would lie there without a
 * partner. It doesn't check this; make passes only what differentPairs let through.
 */
export function matchingQuestion(
  cards: readonly Card[],
  gameType: number,
  random?: () => number,
  isHeard = false,
): MatchingQuestion {
  const [card, ...partners] = cards as [Card, ...Card[]]
  // Only a front that has text is marked as heard. The mark also changes the game: play then adds
  // half a try for each pair, so two for four pairs.
  const tiles = cards.flatMap(card =>
    sidesOf(card).map((side, index) => ({
      cardId: card.id!,
      side: isHeard && index === 0 && side.text ? { ...side, isHeard } : side,
    })),
  )
  return { kind: 'matching', card, partners, gameType, tiles: shuffled(tiles, random) }
}

const sidesOf = (card: Card): Side[] => [frontOf(card), ...rightAnswers(card).slice(0, 1)]

const isShort = (card: Card) => !needsChoices(card) && card.frontText.length <= longestText

/** Cards that can be matched: both sides have content, and each answer is right for one of them only. */
export function differentPairs(cards: readonly Card[]): Card[] {
  const taken = new Set<string>()
  return cards.filter(card => {
    if (isPassage(card)) return false
    const sides = sidesOf(card)
    if (sides.length < 2 || sides.some(isBlank)) return false
    const [front, answer] = sides.map(questionKey)
    // All accepted answers count, not just the one on the tile: otherwise another card could show
    // a text that is right for this one too.
    const keys = [front!, ...allRightAnswers(card).map(answerKey)]
    if (front === answer || keys.some(key => taken.has(key))) return false
    // Keys are taken only by cards that stay, so a dropped card never blocks a later one.
    for (const key of keys) taken.add(key)
    return true
  })
}
