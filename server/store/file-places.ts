import type { Store } from './store'

/** With an ending as files here have it: PostgreSQL can't keep an endless name, which somebody may have written. */
const anyName = /(?<![0-9a-f])[0-9a-f]{40}\.[a-z0-9]{3,4}(?![a-z0-9])/g

/** The names of learners' files in a text, such as a request. */
export const filesIn = (text: string): readonly string[] =>
  text.includes('uploads') ? (text.match(anyName) ?? []) : []

/** The key of a row, and its texts. */
export type Naming = readonly [key: string, text: string]

/**
 * Notes which rows of a table name files, so that nobody has to search all texts for one. What a row doesn't name any more
 * stays noted until somebody looks there.
 */
export async function noteFiles(store: Store, table: string, rows: readonly Naming[]) {
  const places = rows.flatMap(([key, text]) => filesIn(text).map(file => [file, table, key]))
  // In the same order everywhere, so that two transactions don't wait for each other.
  places.sort(([one], [other]) => (one! < other! ? -1 : 1))
  if (places.length) {
    await store.runAll('INSERT INTO FilePlace VALUES(?, ?, ?) ON CONFLICT DO NOTHING', places)
  }
}
