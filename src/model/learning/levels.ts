/** The most cards that a topic may have for levels of a size. */
const levelSizes = [
  [10, 5],
  [200, 10],
  [450, 15],
  [800, 20],
  [1200, 30],
  [Number.POSITIVE_INFINITY, 50],
] as const

/** How many cards a level has in a topic of so many; the last one may have fewer. */
export const levelSize = (cardNum: number) => levelSizes.find(([most]) => cardNum <= most)![1]

/** Into how many levels a topic of so many cards is divided. */
export const levelCount = (cardNum: number) => Math.ceil(cardNum / levelSize(cardNum))

/** How many levels are reached with so many percent of the topic. */
export const reachedLevels = (cardNum: number, percent: number) =>
  Math.trunc((levelCount(cardNum) * percent) / 100)
