/** Returns a number from 0 up to, but not including, 1. Tests can replace it. */
export type Random = () => number

/** A random generator that returns the same numbers for the same seed. */
export function numbersFrom(seed: number): Random {
  let state = (seed % 2_147_483_646) + 1
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}

/** A random integer from 0 up to, but not including, the limit. */
export const randomInt = (limit: number, random: Random = Math.random) =>
  Math.floor(random() * limit)

/** A random integer between two numbers, both included. */
export const randomBetween = (from: number, to: number, random?: Random) =>
  from + randomInt(to - from + 1, random)

/** Returns a shuffled copy. */
export function shuffled<T>(list: readonly T[], random?: Random): T[] {
  const result = [...list]
  for (let last = result.length - 1; last > 0; last--) {
    const other = randomInt(last + 1, random)
    ;[result[last], result[other]] = [result[other]!, result[last]!]
  }
  return result
}
