import { plainLetters } from '../../shared/basics/accents'
import { wordsIn } from '../../shared/basics/find-words'
import type { Condition } from './record-table'
import type { Store } from './store'

/** In letters; the rest of a longer text isn't found. */
const longest = 2000
const mostWords = 40
const mostAsked = 5
/** Of texts with a common word, so many are compared with the other words. */
const mostCompared = 5000
const isWord = 'kind = ? AND word >= ? AND word < ?'
/** Behind every letter. */
const last = '\u{10ffff}'

/** The words of a text as people look for them: without capitals and accents, each once. */
export const wordsOf = (text: string): string[] => [
  ...new Set(
    wordsIn(text.slice(0, longest)).flatMap(
      word => plainLetters(word).match(/[\p{L}\p{M}\p{N}]+/gu) ?? [],
    ),
  ),
]

/** Whether each asked word begins one of the words. */
export const hasWords = (words: readonly string[], asked: readonly string[]) =>
  asked.every(beginning => words.some(word => word.startsWith(beginning)))

/** Finds accounts and card sets by the words of their names. */
export class SearchIndex {
  constructor(private readonly store: Store) {}

  /** Takes the place of what the text was before. */
  async save(kind: string, id: string, text: string) {
    await this.store.run('DELETE FROM SearchWord WHERE kind = ? AND id = ?', kind, id)
    const words = wordsOf(text).slice(0, mostWords)
    // Of very long words, only the ends may differ.
    const sql = 'INSERT INTO SearchWord(kind, word, id) VALUES(?, ?, ?) ON CONFLICT DO NOTHING'
    await this.store.runAll(
      sql,
      words.map(word => [kind, word.slice(0, 100), id]),
    )
  }

  /** The ids whose text has all the asked words, or such that begin so; `only` may look at `SearchWord.id`. */
  async find(kind: string, text: string, limit: number, ...[only, ...values]: Condition) {
    const asked = await this.rarestFirst(kind, wordsOf(text).slice(0, mostAsked))
    if (!asked.length) return []
    const others = asked.slice(1).map(
      () => `AND EXISTS (SELECT 1 FROM SearchWord other WHERE other.kind = SearchWord.kind
        AND other.id = SearchWord.id AND other.word >= ? AND other.word < ?)`,
    )
    const sql = `SELECT id FROM (SELECT * FROM SearchWord WHERE ${isWord} ORDER BY word, id
        LIMIT ${mostCompared}) AS SearchWord
      WHERE ${only} ${others.join(' ')} ORDER BY word, id LIMIT ?`
    const bounds = asked.map(word => [word, word + last])
    const found = await this.store.all<{ id: string }>(
      sql,
      kind,
      ...bounds[0]!,
      ...values,
      ...bounds.slice(1).flat(),
      limit,
    )
    return [...new Set(found.map(({ id }) => id))]
  }

  /** The word that the fewest texts have leaves the fewest to compare. */
  private async rarestFirst(kind: string, words: readonly string[]) {
    const sql = `SELECT count(*) AS count FROM (
      SELECT 1 FROM SearchWord WHERE ${isWord} LIMIT ${mostCompared}) AS found`
    const counted = await Promise.all(
      words.map(async word => {
        const found = await this.store.first<{ count: number }>(sql, kind, word, word + last)
        return { word, count: found!.count }
      }),
    )
    return counted.sort((a, b) => a.count - b.count).map(({ word }) => word)
  }
}
