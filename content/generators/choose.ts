import { createHash } from 'node:crypto'

const rank = (text: string) => createHash('sha256').update(text).digest('hex')

/** Shuffles the items, with the same result in every run. */
export const mixed = <T>(items: readonly T[], seed: string, nameOf: (item: T) => string = String) =>
  items
    .map(item => ({ item, rank: rank(`${seed}/${nameOf(item)}`) }))
    .sort((a, b) => (a.rank < b.rank ? -1 : 1))
    .map(({ item }) => item)

/** Three different wrong answers. The first candidates are preferred. */
export function threeOthers(answer: string, ...candidates: readonly string[][]) {
  const others = new Set(candidates.flat())
  others.delete(answer)
  return [...others].slice(0, 3)
}

/** A choice with its numeric value, which is used to avoid patterns in the order of the values. */
export interface Option {
  text: string
  value: number
}

/**
 * Chooses wrong answers for the questions of one topic, so that the right one is the smallest, the
 * largest and in between equally often. The first candidates are preferred.
 */
export function spreadRanks() {
  const used = [0, 0, 0, 0]
  return (answer: Option, candidates: readonly Option[]): string[] => {
    const others = candidates.filter(
      ({ text, value }, index) =>
        text !== answer.text &&
        Math.abs(value - answer.value) > 1e-9 &&
        candidates.findIndex(each => Math.abs(each.value - value) < 1e-9) === index,
    )
    const below = others.filter(({ value }) => value < answer.value)
    const above = others.filter(({ value }) => value > answer.value)
    const [rank] = mixed([0, 1, 2, 3], answer.text + others[0]?.text)
      .filter(each => below.length >= each && above.length >= 3 - each)
      .sort((a, b) => used[a]! - used[b]!)
    if (rank === undefined) throw new Error(`Too few wrong answers for ${answer.text}`)
    used[rank]!++
    return [...below.slice(0, rank), ...above.slice(0, 3 - rank)].map(({ text }) => text)
  }
}
