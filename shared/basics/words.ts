/** Matches a word in a text. The first part keeps it from trying each sign of a long row as the beginning. */
export const wordForm = /(?<![\p{L}\p{M}\p{N}'’-])[\p{M}\p{N}'’-]*\p{L}[\p{L}\p{M}\p{N}'’-]*/gu

/** A word without surrounding punctuation. */
export const cleanWord = (word: string) =>
  word.replace(/[~@#$%^&*:;<>.,/{}+()"?=|!“”„«»…[\]]/g, ' ').trim()

const contraction = /'(s|m|re|ve|ll|d)?$/

/** Short words such as "tap" and "stop" double their last letter before an ending, as in "tapped". */
const doubles = /^[^aeiou]*[aeiou][^aeiouwxy]$/

/** The word itself, then those of which it can be the plural: apples, apple. */
export function singularForms(word: string): string[] {
  const own = word.toLowerCase().replaceAll('’', "'").replace(contraction, '')
  const [, stem = ''] = /^(.+)s$/.exec(own) ?? []
  const singular = /(s|x|z|ch|sh|o)e$/.test(stem)
    ? [stem, stem.slice(0, -1)]
    : [stem, stem.replace(/ie$/, 'y')]
  return [...new Set([own, ...singular])].filter(Boolean)
}

/**
 * The possible base forms of an English word, the word itself first, then the most likely ones:
 * baked, bake. Comparatives aren't included, since other words have the same endings ("bitter").
 */
export function plainForms(word: string): string[] {
  const singular = singularForms(word)
  const [, stem = '', ending] = /^(.*)(ing|ed)$/.exec(singular[0] ?? '') ?? []
  // "Need" and "seed" are no past forms.
  if (!/[aeiouy]/.test(stem) || (ending === 'ed' && /^[^aeiou]*e$/.test(stem))) return singular
  const short = stem.replace(/(.)\1$/, '$1')
  const verbs = [
    ending === 'ing' && /[eo]$/.test(stem) ? '' : `${stem}e`,
    doubles.test(stem) ? '' : stem,
    short !== stem && (doubles.test(short) || short.length > 4) ? short : '',
    /i$/.test(stem) ? stem.replace(/i$/, 'y') : '',
  ]
  return [...new Set([...singular, ...verbs])].filter(Boolean)
}
