/** Signs that nobody has to type, straight and curly. */
const signs = /[\\.,?"”“'’‘]/g

/** The words alone, by which two texts are compared. */
export const wordsOf = (text: string) =>
  text.replace(signs, '').replace(/\s+/g, ' ').trim().toLowerCase()

/** Whether the typed text answers; ` / ` stands between several accepted answers. */
export function isTypedRight(expected: string, typed: string) {
  const given = wordsOf(typed)
  return [expected, ...expected.split(/\s\/\s/)].some(answer => wordsOf(answer) === given)
}
