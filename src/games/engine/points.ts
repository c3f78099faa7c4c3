import { kindOfType } from '../kinds'

/** Points for an answer after so many full seconds. Only a game with a clock counts them. */
export function pointsFor(gameType: number, right: boolean, seconds = 0) {
  const limits = kindOfType(gameType)?.inTime
  if (!limits) return 0
  if (!right) return -1
  const [three, two] = limits
  return seconds <= three ? 3 : seconds <= two ? 2 : 1
}
