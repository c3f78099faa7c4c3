import { GameType } from '../../records/codes'
import type { Id } from '../../records/fields'
import type { MatchingQuestion } from './matching'

/** The state of a grid after some taps. */
export interface Grid {
  /** The selected tile, waiting for its partner. */
  selected?: number
  /** The last pair if it was wrong, until the next tap. */
  wrong: readonly number[]
  /** The cards whose pairs were found, in order. */
  matched: ReadonlySet<Id>
  /**
   * The cards that were answered. Wrong is the one whose tile closed a wrong pair or was tapped without a
   * try left; when its pair is found later, it is right.
   */
  results: ReadonlyMap<Id, boolean>
  triesLeft: number
  isOver: boolean
}

/**
 * Computes the grid's state from the taps. Each tap uses up a try, except one that removes a
 * selection. Another tap after the last try ends the game.
 */
export function play({ tiles, gameType }: MatchingQuestion, taps: readonly number[]): Grid {
  const pairs = tiles.length / 2
  const isHeard = tiles.some(({ side }) => side.isHeard)
  const extraTries = gameType === GameType.memory ? pairs : isHeard ? Math.trunc(pairs / 2) : 0
  const matched = new Set<Id>()
  const results = new Map<Id, boolean>()
  let triesLeft = tiles.length + 2 + extraTries
  let selected: number | undefined
  let wrong: readonly number[] = []
  for (const tap of taps) {
    const { cardId } = tiles[tap]!
    if (triesLeft === 0) {
      results.set(cardId, false)
      return { wrong: [], matched, results, triesLeft, isOver: true }
    }
    wrong = []
    if (tap === selected) {
      selected = undefined
      continue
    }
    triesLeft--
    if (selected === undefined) {
      selected = tap
      continue
    }
    const isPair = tiles[selected]!.cardId === cardId
    results.set(cardId, isPair)
    if (isPair) matched.add(cardId)
    else wrong = [selected, tap]
    selected = undefined
  }
  return { selected, wrong, matched, results, triesLeft, isOver: matched.size === pairs }
}
