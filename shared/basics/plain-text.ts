const entities: Record<string, string> = { amp: '&', gt: '>', lt: '<', nbsp: ' ', quot: '"' }

/**
 * Puts blanks in place of the tags of markup. An open one is matched up to the end and kept, since looking for the end again from each
 * sign that could begin a tag would take very long.
 */
export const withoutTags = (markup: string) =>
  markup.replace(/<[^>]*>?/g, tag => (tag.endsWith('>') ? ' ' : tag))

/** The visible text of markup, with single spaces. */
export const plainText = (markup: string) =>
  withoutTags(markup)
    .replace(/&(\w+);/g, (entity, name: string) => entities[name] ?? entity)
    .replace(/\s+/g, ' ')
    .trim()

/** In characters: far more than anybody reads at once. */
const longestMarkup = 100_000
/** Tags that stay open lie within each other. Browsers need seconds for thousands of them. */
const mostOpen = 200
/** These have no end, or end by themselves. */
const opening = /<(?!(?:br|dd|dt|hr|img|li|p|t[dhr])\b)[a-z]/gi

/** Whether markup can be drawn without keeping the reader waiting. */
export const isDrawable = (markup: string) =>
  markup.length <= longestMarkup &&
  (markup.match(opening)?.length ?? 0) - (markup.match(/<\//g)?.length ?? 0) <= mostOpen

/** What is shown in place of other markup. */
export const shortText = (markup: string) => withoutTags(markup.slice(0, longestMarkup))
