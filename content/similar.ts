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
  const read = <T extends Lines>(lines: T) => ({
    lines,
    text: partsOf(lines.text),
    marks: partsOf(lines.marks),
    numbers: lines.text.match(/\d+/g)?.join() ?? '',
  })
  const others = earlier.map(read)
  return items
    .map(read)
    .flatMap(one =>
      others.map(other => {
        const text = share(one.text, other.text)
        const { marks } = one.lines
        let likeness = text
        if (marks && marks === other.lines.marks && !common.has(marks)) likeness += ownAnswer
        else if (share(one.marks, other.marks) < 0.5) {
          // Forty signs can have the same question, and two sums differ only by a number.
          const isOwn = !common.has(other.lines.text) && one.numbers === other.numbers
          likeness = isOwn && text > nearlySame ? text : 0
        }
        const isNear = one.lines.parentId === other.lines.parentId
        return { pair: [one.lines, other.lines] as [New, Old], likeness, isNear }
      }),
    )
    .filter(({ likeness }) => likeness >= leastLikeness)
    .sort((a, b) => Number(b.isNear) - Number(a.isNear) || b.likeness - a.likeness)
    .map(({ pair }) => pair)
}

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

/** All groups of three letters, by which texts can be compared in any language. */
function partsOf(text: string) {
  const plain = ` ${text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\d]+/gu, ' ')
    .trim()} `
  return new Set(Array.from({ length: plain.length - 2 }, (_, at) => plain.slice(at, at + 3)))
}

/** How much two texts have in common, from 0 to 1. Two empty ones are the same. */
function share(one: ReadonlySet<string>, other: ReadonlySet<string>) {
  if (!one.size && !other.size) return 1
  let same = 0
  for (const part of one) if (other.has(part)) same++
  return (2 * same) / (one.size + other.size)
}
