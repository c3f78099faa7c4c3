import { createHash } from 'node:crypto'

const rank = (text: string) => createHash('sha256').update(text).digest('hex')

/** Items in an order that looks random and is the same in every run. */
export const mixed = <T>(items: readonly T[], seed: string, nameOf: (item: T) => string = String) =>
  items
    .map(item => ({ item, rank: rank(`${seed}/${nameOf(item)}`) }))
    .sort((a, b) => (a.rank < b.rank ? -1 : 1))
    .map(({ item }) => item)

/** Three different texts that aren't the answer; the candidates given first come first. */
export function threeOthers(answer: string, ...candidates: readonly string[][]) {
  const others = new Set(candidates.flat())
  others.delete(answer)
  return [...others].slice(0, 3)
}
