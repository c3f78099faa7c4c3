import type { MyCardData } from '../records'
import type { Id } from '../records/fields'

/** The piles of cards that a learner sees and can practise on their own. */
export const piles = ['all', 'wrong', 'once', 'twice', 'passed', 'bookmarks'] as const
/** Ignored cards are no pile to practise; they can be brought back. */
export const buckets = [...piles, 'ignored'] as const
export type Bucket = (typeof buckets)[number]

/** The most cards of a pile that one game has. */
export const mostOfBucket = 30

const contents: Record<Bucket, (boxes: MyCardData) => readonly Id[][]> = {
  all: boxes => [boxes.cardBox0, boxes.cardBox1, boxes.cardBox2, boxes.cardBox3, ...passed(boxes)],
  wrong: boxes => [boxes.cardBox1],
  once: boxes => [boxes.cardBox2],
  twice: boxes => [boxes.cardBox3],
  passed: boxes => passed(boxes),
  bookmarks: boxes => [boxes.cardBookmarks],
  ignored: boxes => [boxes.cardIgnores],
}

const passed = ({ cardBox4, cardBoxn, cardBoxm }: MyCardData) => [cardBox4, cardBoxn, cardBoxm]

/** The cards in a pile, each once, in the order of their topic. */
export function cardIdsIn(bucket: Bucket, boxes: readonly MyCardData[]): Id[] {
  const pile = new Set(boxes.flatMap(contents[bucket]).flat())
  const inOrder = boxes.flatMap(({ allCardIds }) => allCardIds).filter(id => pile.has(id))
  return [...new Set([...inOrder, ...pile])]
}

export type BucketCounts = Record<Bucket, number>

export const countBuckets = (boxes: readonly MyCardData[]) =>
  Object.fromEntries(
    buckets.map(bucket => [bucket, cardIdsIn(bucket, boxes).length]),
  ) as BucketCounts
