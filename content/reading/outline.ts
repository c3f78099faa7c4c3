import { type SubjectColor, subjectColors } from '../../shared/learning/topic-look'
import { TopicType } from '../../shared/records/codes'
import type { Mistakes } from '../files/mistakes'

const { cards, grammar, package: packages, speaking, tests, vocabulary, writing } = TopicType

/** The app finds the words by this id. */
const vocabularyId = '16'

/** The types of tabs on the home screen. */
const tabTypes: Record<string, number> = {
  tests,
  cards,
  vocabulary,
  grammar,
  package: packages,
}

/** The types of folders to which learners can add texts of their own. */
const notebookTypes: Record<string, number> = { speaking, writing }

export interface Node {
  name: string
  /** The type of the tab, which applies to all topics in it except notebooks. */
  type: number
  /** A file of questions, or `generated:NAME/ARGUMENT`. Missing for folders. */
  source?: string
  /** A fixed id, for topics to which other files refer, such as exam tips. */
  id?: string
  /** An emoji or a drawing in `pictures/`. Without it, the topic has the picture of its folder. */
  picture?: string
  /** The colour of a subject, for everything in it. */
  color?: SubjectColor
  line: number
  children: Node[]
}

export const withAllBelow = (node: Node): Node[] => [node, ...node.children.flatMap(withAllBelow)]

const tabLine = /^# (?:\[(.+)\]\((.+)\)|(.+)) \((\w+)\)$/
const itemLine = /^( *)- (?:\[(.+)\]\((.+)\)|(.+?)(?: \((speaking|writing)\))?)(?: #(\d+))?$/
/** The picture and the colour at the end of a line, as in `{🌍 blue}`. */
const lookPart = / *\{(\S+?)(?: (\w+))?\}$/

/** Reads the outline: a heading for each tab, followed by nested lists of folders and topics. */
export function parseOutline(file: string, source: string, mistakes: Mistakes): Node[] {
  const tabs: Node[] = []
  let path: Node[] = []
  source.split(/\r?\n/).forEach((raw, index) => {
    const line = index + 1
    const content = raw.trimEnd().replaceAll('\t', '  ').replace(/\s/g, ' ')
    const [, picture, color] = lookPart.exec(content) ?? []
    const text = content.replace(lookPart, '')
    const look = { picture, color: subjectColors.find(known => known === color) }
    if (color && !look.color) {
      mistakes.add(file, line, `unknown colour "${color}"; known are ${subjectColors.join(', ')}`)
    }
    if (/[{}]/.test(text)) {
      const problem = 'a picture and a colour stand at the end of the line, as in {🌍 blue}'
      mistakes.add(file, line, problem)
    }
    const heading = tabLine.exec(text)
    const item = itemLine.exec(text)
    if (heading) {
      const [, linked, source, name = linked ?? '', kind = ''] = heading
      const type = tabTypes[kind]
      if (!type) {
        const known = Object.keys(tabTypes).join(', ')
        mistakes.add(file, line, `unknown kind of tab "${kind}"; known are ${known}`)
      }
      const id = type === vocabulary ? vocabularyId : undefined
      path = [{ name, type: type ?? tests, source, id, ...look, line, children: [] }]
      tabs.push(path[0]!)
    } else if (item) {
      const [, indent = '', linked, link, folder, notebook = '', id] = item
      const depth = indent.length / 2 + 1
      const [tab] = path
      const parent = path[depth - 1]
      if (!tab || !parent || parent.source) {
        const problem = tab
          ? 'indented wrongly: two blanks more than the folder it belongs to'
          : 'a tab has to come first: "# Practice (tests)"'
        mistakes.add(file, line, problem)
        return
      }
      const node: Node = {
        name: linked ?? folder ?? '',
        type: notebookTypes[notebook] ?? (tab.type === packages ? tests : tab.type),
        source: link,
        id,
        ...look,
        line,
        children: [],
      }
      parent.children.push(node)
      path = [...path.slice(0, depth), node]
    } else if (content) {
      mistakes.add(file, line, 'neither "# Tab (kind)" nor "- Folder" nor "- [Topic](file)"')
    }
  })
  return tabs
}
