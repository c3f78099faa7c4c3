import { groupBy } from '../../basics/group'
import { likeness } from '../../basics/likeness'
import { type Random, randomBetween, randomInt, shuffled } from '../../basics/random'
import { isPassage } from '../../learning/cards'
import type { Card } from '../../records'
import { SourceCode } from '../../records/codes'
import type { Deck } from './question'
import {
  allRightAnswers,
  answerKey,
  frontOf,
  isComplete,
  isShown,
  isWord,
  questionKey,
  rightAnswers,
  type Side,
} from './sides'
import { spellingsOf } from './typed'

/** An answer that is wrong for the question, since it belongs to another card. */
export interface Borrowed {
  readonly from: Card
  readonly answer: Side
}

/** Enough for the question with the most choices, even if some of them are equal. */
const similarCount = 7

/**
 * Draws up to `count` wrong answers for this card from the answers of others. Similar ones come first, and those of
 * earlier questions last, since the learner knows that they can't be right again. Cards of the learner's own topics
 * borrow from other topics only what their own topic lacks, since these can be about anything.
 */
export function borrowAnswers(
  card: Card,
  { cards, lenders, random, waiting }: Deck,
  count: number,
  sidesOf = (card: Card) => card,
): Borrowed[] {
  const others = lenders(card).filter(other => !isPassage(other) && isComplete(other))
  // The same question can have several cards, with an answer each.
  const asks = (other: Card) => questionKey(frontOf(sidesOf(other)))
  const question = asks(card)
  const same = [card, ...others.filter(other => asks(other) === question)]
  const right = same.flatMap(other => allRightAnswers(sidesOf(other)))
  const taken = new Set(right.map(answerKey))
  const [answer] = rightAnswers(sidesOf(card)) as [Side]
  // Some words have no translation, but only a picture. One among others that have both would be recognised.
  const withoutText = isWord(card) && !answer.text ? { backText: '' } : {}
  const isLike = ({ text }: Side) => !isWord(card) || !text === !answer.text
  const borrowed = others
    .map(from => ({ from, answer: rightAnswers({ ...sidesOf(from), ...withoutText })[0]! }))
    .filter(({ answer }) => isShown(answer) && isLike(answer) && !taken.has(answerKey(answer)))
  const asked = new Set(cards.map(({ id }) => id))
  for (const { id } of waiting) asked.delete(id)

  const isOwn = card.database === SourceCode.own
  const groups = groupBy(borrowed, ({ from }) => {
    const isStrange = isOwn && from.parentId !== card.parentId
    return (isStrange ? 2 : 0) + (asked.has(from.id) ? 1 : 0)
  })
  const drawn = [0, 1, 2, 3].flatMap(group => similarFirst(groups.get(group) ?? [], answer, random))
  return withoutSame(drawn, right, count)
}

/** Up to `count` of the drawn answers, without those that are the same as a right one or each other when typed. */
function withoutSame(drawn: readonly Borrowed[], right: readonly Side[], count: number) {
  const language = right[0]!.language
  const keysOf = (side: Side) => [
    answerKey(side),
    ...spellingsOf(side.text, language).filter(Boolean),
  ]
  const taken = new Set(right.flatMap(keysOf))
  const different: Borrowed[] = []
  for (const each of drawn) {
    if (different.length === count) break
    const keys = keysOf(each.answer)
    if (keys.some(key => taken.has(key))) continue
    for (const key of keys) taken.add(key)
    different.push(each)
  }
  return different
}

/**
 * Begins with some of the answers that are most similar to the right one: numbers by their value, texts by
 * their letters and length.
 */
function similarFirst(borrowed: readonly Borrowed[], right: Side, random?: Random): Borrowed[] {
  const mixed = shuffled(borrowed, random)
  const similar =
    numberIn(right) === undefined ? alikeOnes(mixed, right, random) : nextOnes(mixed, right, random)
  return [...shuffled(similar, random), ...mixed.filter(each => !similar.includes(each))]
}

/** The place of the right number among the others is random, so that it isn't always in the middle. */
function nextOnes(borrowed: readonly Borrowed[], right: Side, random?: Random) {
  const worthOf = (side: Side) => numberIn(side) ?? 0
  const sorted = borrowed.toSorted((a, b) => worthOf(a.answer) - worthOf(b.answer))
  const value = worthOf(right)
  const place = randomBetween(
    sorted.filter(({ answer }) => worthOf(answer) < value).length,
    sorted.filter(({ answer }) => worthOf(answer) <= value).length,
    random,
  )
  const last = Math.max(sorted.length - similarCount, 0)
  const start = randomBetween(Math.max(place - similarCount, 0), Math.min(place, last), random)
  return sorted.slice(start, start + similarCount)
}

/**
 * The answers are compared with the right one or one like it, at random. Otherwise the right one would be
 * what all others have in common.
 */
function alikeOnes(borrowed: readonly Borrowed[], right: Side, random?: Random) {
  const closest = (to: Side) =>
    borrowed
      .toSorted((a, b) => similarity(b.answer, to) - similarity(a.answer, to))
      .slice(0, similarCount)
  const rivals = [
    right,
    ...closest(right)
      .slice(0, 2)
      .map(({ answer }) => answer),
  ]
  return closest(rivals[randomInt(rivals.length, random)]!)
}

const similarity = (a: Side, b: Side) =>
  likeness(a.text, b.text) -
  Math.abs(a.text.length - b.text.length) / (a.text.length + b.text.length + 1)

const numberIn = ({ text }: Side) => {
  const number = Number.parseFloat(text)
  return Number.isNaN(number) ? undefined : number
}
