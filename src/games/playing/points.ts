import { kindOfType } from '../../../shared/questions/kinds/kinds'

/** The points for an answer. `seconds` only matters in games with a time limit. */
export function pointsFor(gameType: number, right: boolean, seconds = 0) {
  const limits = kindOfType(gameType)?.inTime
  if (!limits) return 0
  if (!right) return -1
  const [three, two] = limits
  return seconds <= three ? 3 : seconds <= two ? 2 : 1
}
