/** The level size by the maximum number of cards in a topic. */
const levelSizes = [
  [10, 5],
  [200, 10],
  [450, 15],
  [800, 20],
  [1200, 30],
  [Number.POSITIVE_INFINITY, 50],
] as const

/** The number of cards per level in a topic of this size. The last level may be smaller. */
export const levelSize = (cardNum: number) => levelSizes.find(([most]) => cardNum <= most)![1]

/** The number of levels in a topic of this size. */
export const levelCount = (cardNum: number) => Math.ceil(cardNum / levelSize(cardNum))

/** The number of levels that are finished at this percentage of the topic. */
export const reachedLevels = (cardNum: number, percent: number) =>
  Math.trunc((levelCount(cardNum) * percent) / 100)
