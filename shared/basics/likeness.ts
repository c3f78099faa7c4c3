/** Keeps the results, since the same texts are compared again and again. */
export function memoised<T>(compute: (text: string) => T) {
  const known = new Map<string, T>()
  return (text: string): T => {
    const before = known.get(text)
    if (before !== undefined) return before
    const result = compute(text)
    known.set(text, result)
    return result
  }
}

export const comparedWords = memoised(text => text.toLowerCase().match(/[\p{L}\d]+/gu) ?? [])

/** The neighbouring letters of a text, and where its words begin and end. */
const pairsIn = memoised(text => {
  const letters = ` ${comparedWords(text).join(' ')} `
  return new Set(Array.from({ length: letters.length - 1 }, (_, at) => letters.slice(at, at + 2)))
})

/** How much two texts look alike: the share of neighbouring letters that both have, from 0 to 1. */
export function likeness(a: string, b: string) {
  const [first, second] = [pairsIn(a), pairsIn(b)]
  let common = 0
  for (const pair of first) if (second.has(pair)) common++
  return (2 * common) / (first.size + second.size)
}
