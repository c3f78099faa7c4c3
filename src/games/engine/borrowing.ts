import { type Random, randomBetween, shuffled } from '../../model/basics/random'
import type { Card } from '../../model/records'
import type { Deck } from './question'
import { isComplete, isShown, rightAnswers, type Side } from './sides'

/** An answer that is wrong for the question, since it belongs to another card. */
export interface Borrowed {
  readonly from: Card
  readonly answer: Side
}

/** Enough for the question with the most choices, even if some of them are equal. */
const similarCount = 7

/**
 * Answers of other cards, newly drawn for each question, similar ones first. Answers to earlier
 * questions come last, since the learner knows that they can't be right again.
 */
export function borrowAnswers(
  card: Card,
  { cards, lenders, random, waiting }: Deck,
  sidesOf = (card: Card) => card,
): Borrowed[] {
  const borrowed = lenders(card)
    .filter(other => other.id !== card.id && other.hasChild !== 1 && isComplete(other))
    .map(from => ({ from, answer: rightAnswers(sidesOf(from))[0]! }))
    .filter(({ answer }) => isShown(answer))
  const asked = new Set(cards.map(({ id }) => id))
  for (const { id } of waiting) asked.delete(id)
  const [right] = rightAnswers(sidesOf(card)) as [Side]
  return [
    ...similarFirst(
      borrowed.filter(({ from }) => !asked.has(from.id)),
      right,
      random,
    ),
    ...shuffled(
      borrowed.filter(({ from }) => asked.has(from.id)),
      random,
    ),
  ]
}

/**
 * Sorts the answers by size, and begins with some that are next to the right one. Its place among them
 * is random, so that it isn't always in the middle.
 */
function similarFirst(borrowed: readonly Borrowed[], right: Side, random?: Random): Borrowed[] {
  const sorted = shuffled(borrowed, random).sort((a, b) => sizeOf(a.answer) - sizeOf(b.answer))
  const size = sizeOf(right)
  const place = randomBetween(
    sorted.filter(({ answer }) => sizeOf(answer) < size).length,
    sorted.filter(({ answer }) => sizeOf(answer) <= size).length,
    random,
  )
  const last = Math.max(sorted.length - similarCount, 0)
  const start = randomBetween(Math.max(place - similarCount, 0), Math.min(place, last), random)
  const similar = sorted.splice(start, similarCount)
  return [...shuffled(similar, random), ...shuffled(sorted, random)]
}

/** Numbers are compared by their value, texts by their length. */
const sizeOf = ({ text }: Side) => Number.parseFloat(text) || text.length
