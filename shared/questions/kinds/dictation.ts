/** A sentence that is played, and the part of it that the learner writes. */
export interface Dictation {
  /** The whole sentence, with that part in bold. */
  readonly text: string
  /** The sentence with gaps, to be read while listening. Missing if it is written as a whole. */
  readonly gapped?: string
  readonly answer: string
}

/** Longer sentences are only written in part. */
const mostWords = 7
const mostGaps = 6
const clauseEnd = /[,?!]$/

/** Chooses the words around the given one, within its part of the sentence. */
export function dictate(sentence: string, word: string): Dictation {
  const words = sentence.trim().split(/\s+/)
  if (words.length <= mostWords) return { text: sentence, answer: withoutSigns(words) }
  const key = word.toLowerCase()
  const found = words.findIndex(other => other.toLowerCase().includes(key))
  const centre = Math.max(found, 0)
  const start = words.slice(0, centre).findLastIndex(other => clauseEnd.test(other)) + 1
  const rest = words.slice(centre).findIndex(other => clauseEnd.test(other))
  const end = rest < 0 ? words.length : centre + rest + 1
  const from = Math.max(Math.min(centre - mostGaps / 2, end - mostGaps), start)
  const to = Math.min(from + mostGaps, end)
  const hidden = words.slice(from, to)
  const within = (part: string) => [...words.slice(0, from), part, ...words.slice(to)].join(' ')
  return {
    text: within(`<b>${hidden.join(' ')}</b>`),
    gapped: within(hidden.map(() => '---').join(' ')),
    answer: withoutSigns(hidden),
  }
}

const withoutSigns = (words: readonly string[]) =>
  words.map(word => word.replace(/(?<![.,:;?!])[.,:;?!]+$/, '')).join(' ')
