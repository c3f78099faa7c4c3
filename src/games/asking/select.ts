import { groupBy } from '../../../shared/basics/group'
import { type Random, shuffled } from '../../../shared/basics/random'
import { boxNumOf } from '../../../shared/learning/cards'
import type { Card } from '../../../shared/records'

const topBox = 5

/** New cards count as part of the first box, like those answered wrong. */
const waitingBox = (card: Card) => Math.max(boxNumOf(card), 1)

/**
 * Sorts the cards for a game: either new cards before known ones, or mixed from all boxes, starting
 * with those answered wrong.
 */
export function orderForGame(cards: readonly Card[], wrongFirst: boolean, random?: Random): Card[] {
  if (wrongFirst) return interleaveTopics(pickByBoxes(cards, cards.length, true, random))
  return [...cards].sort((a, b) => boxNumOf(a) - boxNumOf(b))
}

/**
 * Picks cards by box: 30 % each from the second and third box, 10 % from the fourth and the rest from
 * the first. What a box lacks is taken from the next one. What is missing in the end, such as the share of
 * an empty box, is taken from the highest boxes.
 */
export function pickByBoxes(
  cards: readonly Card[],
  count: number,
  wrongFirst: boolean,
  random?: Random,
): Card[] {
  const wanted = Math.min(count, cards.length)
  const some = Math.floor((wanted * 3) / 10)
  const few = Math.floor(wanted / 10)
  const quotas = [wanted - 2 * some - few, some, some, few]

  const boxes = groupBy(cards, waitingBox)
  const picked: Card[] = []
  let left = 0
  for (const [index, quota] of quotas.entries()) {
    const box = boxes.get(index + 1) ?? []
    const ordered = wrongFirst ? wrongBeforeNew(box) : shuffled(box, random)
    const taken = ordered.splice(0, quota + left)
    left = box.length > 0 ? quota + left - taken.length : 0
    boxes.set(index + 1, ordered)
    picked.push(...taken)
  }
  for (let box = topBox; box > 0 && picked.length < wanted; box--) {
    picked.push(...(boxes.get(box) ?? []).slice(0, wanted - picked.length))
  }
  return picked
}

const wrongBeforeNew = (cards: readonly Card[]) => [
  ...cards.filter(card => card.progress),
  ...cards.filter(card => !card.progress),
]

/** Sorts by box, and takes one card of each topic after the other within each box. */
export function interleaveTopics(cards: readonly Card[]): Card[] {
  const boxes = [...groupBy(cards, waitingBox)].sort(([a], [b]) => a - b)
  return boxes.flatMap(([, box]) => {
    const topics = [...groupBy(box, card => card.topicId).values()]
    const rounds = Math.max(...topics.map(topic => topic.length))
    return Array.from({ length: rounds }, (_, round) =>
      topics.flatMap(topic => topic.slice(round, round + 1)),
    ).flat()
  })
}
