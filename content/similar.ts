import { likeness } from '../src/model/basics/likeness'

/** The lines of an item, and to what it belongs. */
interface Lines {
  text: string
  marks: string
  parentId?: string
}

/** Between 0 for other questions and 1 for the same. */
const leastLikeness = 0.4
/** An answer that no other question has tells as much as this share of the text. */
const ownAnswer = 0.25
/** With another answer, only corrections of a few letters are the same question. */
const nearlySame = 0.85

/**
 * Finds pairs of a new item and an earlier one that say nearly the same, the most similar first. Those of
 * the same topic come before all others.
 */
export function findSimilar<New extends Lines, Old extends Lines>(
  items: readonly New[],
  earlier: readonly Old[],
): [New, Old][] {
  const common = repeated([items, earlier])
  return items
    .flatMap(item =>
      earlier.map(other => {
        const isNear = item.parentId === other.parentId
        return { pair: [item, other] as [New, Old], rank: rankOf(item, other, common), isNear }
      }),
    )
    .filter(({ rank }) => rank >= leastLikeness)
    .sort((a, b) => Number(b.isNear) - Number(a.isNear) || b.rank - a.rank)
    .map(({ pair }) => pair)
}

/** `common` has the texts and marks that don't tell anything, since several items have them. */
function rankOf(item: Lines, other: Lines, common: ReadonlySet<string>) {
  const text = likeness(item.text, other.text)
  if (item.marks && item.marks === other.marks && !common.has(item.marks)) return text + ownAnswer
  if (likeness(item.marks, other.marks) >= 0.5) return text
  // Forty signs can have the same question, and two sums differ only by a number.
  const isOwn = !common.has(other.text) && numbersIn(item.text) === numbersIn(other.text)
  return isOwn && text > nearlySame ? text : 0
}

const numbersIn = (text: string) => text.match(/\d+/g)?.join()

/** The questions and answers that one of the lists has more than once. */
function repeated(lists: readonly (readonly Lines[])[]) {
  const found = new Set<string>()
  for (const list of lists) {
    const seen = new Set<string>()
    for (const line of list.flatMap(({ text, marks }) => [text, marks])) {
      if (seen.has(line)) found.add(line)
      seen.add(line)
    }
  }
  return found
}
