import type { Id } from '../../shared/records/fields'

/** The file beside the content that lists all ids. */
export const idFile = 'ids.txt'

/** An item as it was when the list was written. */
export interface ListedItem {
  id: Id
  /** What it asks or is called. Names of files and folders are in square brackets. */
  text: string
  /** What else tells it from others: the right answers and the picture. */
  details: string
  depth: number
  /** The folder, topic, passage or course that it belongs to. */
  parentId?: Id
  isGone: boolean
}

const itemLine = /^( *)(- )?(\d+) (.*?)(?: => (.*))?$/

/** Reads the list. Its indented lines show what belongs together. */
export function readIds(list: string): ListedItem[] {
  const above: Id[] = []
  return list.split(/\r?\n/).flatMap(line => {
    const [, indent = '', gone, id, text = '', details = ''] = itemLine.exec(line) ?? []
    if (!id) return []
    const depth = indent.length / 2
    above.splice(depth, above.length, id)
    return [{ id, text, details, depth, parentId: above[depth - 1], isGone: Boolean(gone) }]
  })
}

const about = `# The ids of all questions, topics and courses. Learners' progress and comments are stored with them.
# The program that packs the content writes this list, and finds out from it what was corrected or moved.
# Commit it together with your changes.
`
const aboutGone = `
# These are gone. If you have only reworded one, put its id before it, such as "id: 5012345678901234".
`

export function writeIds(items: readonly ListedItem[]) {
  const line = ({ id, text, details }: ListedItem) =>
    `${id} ${text}${details && ` => ${details}`}\n`
  const gone = items.filter(({ isGone }) => isGone)
  return [
    about,
    ...items.filter(({ isGone }) => !isGone).map(each => '  '.repeat(each.depth) + line(each)),
    ...(gone.length ? [aboutGone, ...gone.map(each => `- ${line(each)}`)] : []),
  ].join('')
}

const longest = 100

/** Makes one short line of a text. The end is kept too, since long texts can begin alike. */
export function shortLine(text: string) {
  const line = text.replace(/\s+/g, ' ').replaceAll(' => ', ' ').trim()
  return line.length > longest ? `${line.slice(0, 70)} … ${line.slice(-27)}` : line
}
