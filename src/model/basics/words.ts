/** A word within a text. */
export const wordForm = /[\p{L}\p{M}\p{N}'’-]*\p{L}[\p{L}\p{M}\p{N}'’-]*/gu

/** A word as it stands in a text, without the signs around it. */
export const cleanWord = (word: string) =>
  word.replace(/[~@#$%^&*:;<>.,/{}+()"?=|!“”„«»…[\]]/g, ' ').trim()

const contraction = /'(s|m|re|ve|ll|d)?$/

/** What an English word may be a form of, itself first and then the likeliest: apples, apple. */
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
