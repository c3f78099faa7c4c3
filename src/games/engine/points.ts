import { GameType } from '../../model/records/codes'

/** Until which second a right answer is worth three points, and until which two; then it is one. */
const inTime: Record<number, readonly [three: number, two: number]> = {
  [GameType.choice]: [2, 4],
  [GameType.spelling]: [3, 5],
  [GameType.order]: [3, 5],
  [GameType.matching]: [3, 5],
  [GameType.statement]: [3, 5],
}

/** Points for an answer after so many full seconds. Only a game with a clock counts them. */
export function pointsFor(gameType: number, right: boolean, seconds = 0) {
  const limits = inTime[gameType]
  if (!limits) return 0
  if (!right) return -1
  const [three, two] = limits
  return seconds <= three ? 3 : seconds <= two ? 2 : 1
}
