import { likeness } from '../../shared/basics/likeness'

/** The lines of an item, and to what it belongs. */
interface Lines {
  text: string
  details: string
  parentId?: string
}

/**
 * From 0 for other questions to 1 for the same. Any two questions can be as similar as 0.6, but within a topic, a removed
 * question and a similar new one are nearly always the same.
 */
const leastWithin = 0.45
const leastElsewhere = 0.65
/** An answer that no other question has tells as much as this share of the text. */
const ownAnswer = 0.25
/** With another answer, only corrections of a few letters are the same question. */
const nearlySame = 0.85

/** Finds pairs of a new item and an earlier one that say nearly the same, the most similar first. */
export function findSimilar<New extends Lines, Old extends Lines>(
  items: readonly New[],
  earlier: readonly Old[],
): [New, Old][] {
  const common = repeated([items, earlier])
  return items
    .flatMap(item => earlier.map(other => ({ item, other, rank: rankOf(item, other, common) })))
    .filter(({ rank }) => rank > 0)
    .sort((a, b) => b.rank - a.rank)
    .map(({ item, other }) => [item, other])
}

/** `common` has the texts and details that don't tell anything, since several items have them. */
function rankOf(item: Lines, other: Lines, common: ReadonlySet<string>) {
  const text = likeness(item.text, other.text)
  const isWithin = item.parentId === other.parentId
  if (likeness(item.details, other.details) < 0.5) {
    // Forty signs can have the same question, and two sums differ only by a number.
    const isOwn = !common.has(other.text) && numbersIn(item.text) === numbersIn(other.text)
    return isOwn && text > nearlySame ? text : 0
  }
  if (!isWithin) return text < leastElsewhere ? 0 : text
  const isOwnAnswer = item.details && item.details === other.details && !common.has(item.details)
  const rank = text + (isOwnAnswer ? ownAnswer : 0)
  // Those of the same topic come first.
  return rank < leastWithin ? 0 : rank + 1
}

const numbersIn = (text: string) => text.match(/\d+/g)?.join()

/** The questions and answers that one of the lists has more than once. */
function repeated(lists: readonly (readonly Lines[])[]) {
  const found = new Set<string>()
  for (const list of lists) {
    const seen = new Set<string>()
    for (const line of list.flatMap(({ text, details }) => [text, details])) {
      if (seen.has(line)) found.add(line)
      seen.add(line)
    }
  }
  return found
}
