import type { MyCardData } from '../records'
import type { Id } from '../records/fields'

/**
 * The buckets of a topic's cards that a learner can practise separately. They are made of the
 * boxes, which determine when each card is reviewed.
 */
export const practisedBuckets = ['all', 'wrong', 'once', 'twice', 'passed', 'bookmarks'] as const
/** Ignored cards can be viewed and restored, but not practised. */
export const buckets = [...practisedBuckets, 'ignored'] as const
export type Bucket = (typeof buckets)[number]

/** The maximum number of cards in a practice of one bucket. */
export const mostInPractice = 30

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

/** The cards of a bucket without duplicates, in the order of their topic. */
export function cardIdsIn(bucket: Bucket, boxes: readonly MyCardData[]): Id[] {
  const found = new Set(boxes.flatMap(contents[bucket]).flat())
  const inOrder = boxes.flatMap(({ allCardIds }) => allCardIds).filter(id => found.has(id))
  return [...new Set([...inOrder, ...found])]
}

export type BucketCounts = Record<Bucket, number>

export const countBuckets = (boxes: readonly MyCardData[]) =>
  Object.fromEntries(
    buckets.map(bucket => [bucket, cardIdsIn(bucket, boxes).length]),
  ) as BucketCounts
