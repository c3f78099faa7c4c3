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
/** Elements lie within each other until they end. Browsers need seconds for thousands of them. */
const mostOpen = 200
/** These have no end, or end by themselves. */
const endless = /^(?:br|dd|dt|hr|img|li|p|t[dhr])$/
const tags = /<(\/?)([a-z][a-z\d]*)[^<>]*>?|<[!?]/gi
/** Anything else may go on behind its first `>`. */
const wholeTag = /^<\/?[a-z\d]+(?:\s+[\w:-]+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'=`]+))?)*\s*\/?>$/i
/** What these hold isn't read as markup. */
const holdsText = /^(?:iframe|no\w+|plaintext|script|style|textarea|title|xmp)$/

/** Whether markup can be drawn without keeping the reader waiting. */
export function isDrawable(markup: string) {
  if (markup.length > longestMarkup) return false
  const open = new Map<string, number>()
  let depth = 0
  let isRead = true
  for (const [tag, end, written = ''] of markup.matchAll(tags)) {
    const name = written.toLowerCase()
    const count = open.get(name) ?? 0
    if (end && isRead && count) {
      open.set(name, count - 1)
      depth--
    } else if (!end && name && !endless.test(name)) {
      open.set(name, count + 1)
      if (++depth > mostOpen) return false
    }
    isRead &&= wholeTag.test(tag) && !holdsText.test(name)
  }
  return true
}

/** What is shown in place of other markup. */
export const shortText = (markup: string) => withoutTags(markup.slice(0, longestMarkup))
