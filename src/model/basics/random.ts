/** A number from 0 up to, not including, 1. Tests hand in their own. */
export type Random = () => number

/** The same numbers each time for the same seed, well spread. */
export function numbersFrom(seed: number): Random {
  let state = (seed % 2_147_483_646) + 1
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}

/** A whole number from 0 to below the limit. */
export const randomInt = (limit: number, random: Random = Math.random) =>
  Math.floor(random() * limit)

/** A whole number between two others, both included. */
export const randomBetween = (from: number, to: number, random?: Random) =>
  from + randomInt(to - from + 1, random)

/** The same elements in a new order. */
export function shuffled<T>(list: readonly T[], random?: Random): T[] {
  const result = [...list]
  for (let last = result.length - 1; last > 0; last--) {
    const other = randomInt(last + 1, random)
    ;[result[last], result[other]] = [result[other]!, result[last]!]
  }
  return result
}
