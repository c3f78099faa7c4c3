/*
 * Turns typed texts into numbers and accepts them only if they are positive and strictly
 * increasing.
 */
import type { MessageKey } from '../../../shared/texts'

/** Parses the typed numbers of days. Also returns the first error. */
export function readIntervals(typed: readonly string[]) {
  // Empty texts, signs, fractions and more than five digits become NaN.
  const days = typed.map(text => (/^\s*\d{1,5}\s*$/.test(text) ? Number(text) : Number.NaN))
  return { days, problem: problemOf(days) }
}

function problemOf(days: readonly number[]): MessageKey | undefined {
  if (days.some(Number.isNaN)) return 'enterCorrectValue'
  for (const [position, day] of days.entries()) {
    if (day <= 0) return 'enterCorrectValue'
    // The first value is compared with 0.
    if (day <= (days[position - 1] ?? 0)) return 'boxIntervalsNotIncreasing'
  }
  return undefined
}
