/** Matches a word in a text. */
export const wordForm = /[\p{L}\p{M}\p{N}'’-]*\p{L}[\p{L}\p{M}\p{N}'’-]*/gu

/** A word without surrounding punctuation. */
export const cleanWord = (word: string) =>
  word.replace(/[~@#$%^&*:;<>.,/{}+()"?=|!“”„«»…[\]]/g, ' ').trim()

const contraction = /'(s|m|re|ve|ll|d)?$/

/**
 * The possible base forms of an English word, the word itself first, then the most likely ones:
 * apples, apple.
 */
export function plainForms(word: string): string[] {
  const own = word.toLowerCase().replaceAll('’', "'").replace(contraction, '')
  const others: string[] = []
  const plural = /^(.+?)(e?)s$/.exec(own)
  if (plural) {
    const [, stem = '', e = ''] = plural
    others.push(stem + e, stem, stem.replace(/i$/, 'y'))
  }
  const [, stem] = /^(.{2,}?)(?:ing|ed|er|est)$/.exec(own) ?? []
  if (stem) others.push(`${stem}e`, stem, stem.replace(/(.)\1$/, '$1'), stem.replace(/i$/, 'y'))
  return [...new Set([own, ...others])].filter(Boolean)
}
