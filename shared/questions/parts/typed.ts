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
