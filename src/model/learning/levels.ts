/** The most cards that a topic may have for levels of a size. */
const levelSizes = [
  [10, 5],
  [200, 10],
  [450, 15],
  [800, 20],
  [1200, 30],
  [Number.POSITIVE_INFINITY, 50],
] as const

/** Into how many levels a topic of so many cards is divided. */
export function levelCount(cardNum: number) {
  const [, size] = levelSizes.find(([most]) => cardNum <= most)!
  return Math.ceil(cardNum / size)
}

/** How many levels are reached with so many percent of the topic. */
export const reachedLevels = (cardNum: number, percent: number) =>
  Math.trunc((levelCount(cardNum) * percent) / 100)
