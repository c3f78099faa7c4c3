/** Until which second a right answer is worth three points, and until which two; then it is one. */
const inTime: Record<number, readonly [three: number, two: number]> = {
  3: [2, 4],
  4: [3, 5],
  5: [3, 5],
  6: [3, 5],
  17: [3, 5],
}

/** Points for an answer after so many full seconds. Only a game with a clock counts them. */
export function pointsFor(gameType: number, right: boolean, seconds = 0) {
  const limits = inTime[gameType]
  if (!limits) return 0
  if (!right) return -1
  const [three, two] = limits
  return seconds <= three ? 3 : seconds <= two ? 2 : 1
}
