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

const entities: Record<string, string> = { amp: '&', gt: '>', lt: '<', nbsp: ' ', quot: '"' }

/** What a learner reads of markup, as it can be typed: one blank between words, none around them. */
export const plainText = (markup: string) =>
  markup
    .replace(/<[^>]*>/g, ' ')
    .replace(/&(\w+);/g, (entity, name: string) => entities[name] ?? entity)
    .replace(/\s+/g, ' ')
    .trim()
