import { numbersFrom, type Random } from '../../../shared/basics/random'
import { Card, CardProgress } from '../../../shared/records'
import { GameType, SourceCode } from '../../../shared/records/codes'
import type { Asking } from '../asking/ask'

/** A card of topic 1 with its answer, optionally in a box. */
export const card = (id: number, more: Partial<Card> = {}, box?: number): Card =>
  Card.create({
    id: String(id),
    parentId: '10',
    topicId: '1',
    database: SourceCode.content,
    frontText: `question ${id}`,
    backText: `answer ${id}`,
    progress: box === undefined ? undefined : CardProgress.create({ boxNum: box }),
    ...more,
  })

/** A random generator that always returns the same numbers. */
export const seeded = (seed = 0) => numbersFrom(seed)

/** Multiple choice, with wrong answers from these cards. */
export const deck = (lenders: readonly Card[] = [], random: Random = seeded()): Asking => ({
  gameTypes: [GameType.choice],
  lenders: () => lenders,
  percent: 0,
  isMixed: false,
  random,
})
