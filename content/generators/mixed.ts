import { createHash } from 'node:crypto'

const hashOf = (text: string) => createHash('sha256').update(text).digest('hex')

/** Shuffles the items, with the same result in every run. */
export const mixed = <T>(items: readonly T[], seed: string, nameOf: (item: T) => string = String) =>
  items
    .map(item => ({ item, rank: hashOf(`${seed}/${nameOf(item)}`) }))
    .sort((a, b) => (a.rank < b.rank ? -1 : 1))
    .map(({ item }) => item)
