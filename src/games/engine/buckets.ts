import type { Id } from '../../model/fields'
import type { MyCardData } from '../../model/records'

/** The piles of cards that a learner sees and can practise on their own. */
export const buckets = ['all', 'wrong', 'once', 'twice', 'passed', 'bookmarks'] as const
export type Bucket = (typeof buckets)[number]

/** So many cards of a pile make one game. */
export const mostOfBucket = 30

const contents: Record<Bucket, (boxes: MyCardData) => readonly Id[][]> = {
  all: boxes => [boxes.cardBox0, boxes.cardBox1, boxes.cardBox2, boxes.cardBox3, ...passed(boxes)],
  wrong: boxes => [boxes.cardBox1],
  once: boxes => [boxes.cardBox2],
  twice: boxes => [boxes.cardBox3],
  passed: boxes => passed(boxes),
  bookmarks: boxes => [boxes.cardBookmarks],
}

const passed = ({ cardBox4, cardBoxn, cardBoxm }: MyCardData) => [cardBox4, cardBoxn, cardBoxm]

/** The cards in a pile, each once. */
export const cardsOf = (bucket: Bucket, boxes: readonly MyCardData[]): Id[] => [
  ...new Set(boxes.flatMap(contents[bucket]).flat()),
]

export type BucketCounts = Record<Bucket, number>

export const countBuckets = (boxes: readonly MyCardData[]) =>
  Object.fromEntries(buckets.map(bucket => [bucket, cardsOf(bucket, boxes).length])) as BucketCounts
