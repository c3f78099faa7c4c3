/** Punctuation that the learner needn't type, including curly quotes. */
const signs = /[\\.,:;?!"”“'’‘]/g

/**
 * The text without this punctuation, for comparison. Some keyboards write a letter and its accent as two
 * characters.
 */
export const wordsOf = (text: string) =>
  text.normalize('NFC').replace(signs, '').replace(/\s+/g, ' ').trim().toLowerCase()

/** Whether the typed text is right. Several accepted answers are separated by ` / `. */
export function isTypedRight(expected: string, typed: string) {
  const given = wordsOf(typed)
  return [expected, ...expected.split(/\s\/\s/)].some(answer => wordsOf(answer) === given)
}

const entities: Record<string, string> = { amp: '&', gt: '>', lt: '<', nbsp: ' ', quot: '"' }

/** The visible text of markup, with single spaces. */
export const plainText = (markup: string) =>
  markup
    .replace(/<[^>]*>/g, ' ')
    .replace(/&(\w+);/g, (entity, name: string) => entities[name] ?? entity)
    .replace(/\s+/g, ' ')
    .trim()
