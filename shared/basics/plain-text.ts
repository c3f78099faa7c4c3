const entities: Record<string, string> = { amp: '&', gt: '>', lt: '<', nbsp: ' ', quot: '"' }

/** The visible text of markup, with single spaces. */
export const plainText = (markup: string) =>
  markup
    .replace(/<[^>]*>/g, ' ')
    .replace(/&(\w+);/g, (entity, name: string) => entities[name] ?? entity)
    .replace(/\s+/g, ' ')
    .trim()
