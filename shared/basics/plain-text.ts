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
