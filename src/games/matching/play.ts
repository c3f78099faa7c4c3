import { GameType } from '../../model/records/codes'
import type { Id } from '../../model/records/fields'
import type { MatchingQuestion } from './matching'

/** How a grid stands after some taps. */
export interface Grid {
  /** The first tile of a pair. */
  selected?: number
  /** Two tiles that don't belong together, until the next tap. */
  wrong: readonly number[]
  /** The cards whose tiles were found, in that order. */
  matched: ReadonlySet<Id>
  triesLeft: number
  isOver: boolean
}

/** Each tap is a try, but the one that takes back a selection. One more than there are ends the game. */
export function play({ tiles, gameType }: MatchingQuestion, taps: readonly number[]): Grid {
  const pairs = tiles.length / 2
  const isHeard = tiles.some(({ side }) => side.isHeard)
  const extraTries = gameType === GameType.memory ? pairs : isHeard ? Math.trunc(pairs / 2) : 0
  const matched = new Set<Id>()
  let triesLeft = tiles.length + 2 + extraTries
  let selected: number | undefined
  let wrong: readonly number[] = []
  for (const tap of taps) {
    if (triesLeft === 0) return { wrong: [], matched, triesLeft, isOver: true }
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
    const { cardId } = tiles[tap]!
    if (tiles[selected]!.cardId === cardId) matched.add(cardId)
    else wrong = [selected, tap]
    selected = undefined
  }
  return { selected, wrong, matched, triesLeft, isOver: matched.size === pairs }
}
