import { type Random, shuffled } from '../../../shared/basics/random'
import type { MyCardData } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'

const laterBoxes = ['cardBox2', 'cardBox3', 'cardBox4', 'cardBoxn', 'cardBoxm'] as const

/**
 * Chooses card ids for a game, without duplicates: new cards and those answered wrong come first, and
 * within each box the choice is random. The order of the topics doesn't matter. Without a limit, all
 * cards are chosen.
 */
export function chooseCards(
  boxes: readonly MyCardData[],
  limit: number,
  wrongFirst: boolean,
  random?: Random,
): Id[] {
  const first = wrongFirst
    ? (['cardBox1', 'cardBox0'] as const)
    : (['cardBox0', 'cardBox1'] as const)
  const chosen = new Set<Id>()
  for (const box of [...first, ...laterBoxes]) {
    if (limit > 0 && chosen.size >= limit) break
    for (const id of shuffled(
      boxes.flatMap(each => each[box]),
      random,
    ))
      chosen.add(id)
  }
  return [...chosen].slice(0, limit > 0 ? limit : undefined)
}
