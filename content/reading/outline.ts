import { type SubjectColor, subjectColors } from '../../shared/learning/topic-look'
import { TopicType } from '../../shared/records/codes'
import type { Mistakes } from '../files/mistakes'
import { findDoubles } from '../questions/rules'

const { cards, grammar, package: packages, speaking, tests, vocabulary, writing } = TopicType

export const outlineFile = 'outline.md'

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

/** A tab, or a folder or topic in it. */
export interface OutlineNode {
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
  children: OutlineNode[]
}

/** These nodes with all that is in them, in the order of the outline. */
export const withAllBelow = (nodes: readonly OutlineNode[]): OutlineNode[] =>
  nodes.flatMap(node => [node, ...withAllBelow(node.children)])

const tabLine = /^# (?:\[(.+)\]\((.+)\)|(.+)) \((\w+)\)$/
const itemLine = /^( *)- (?:\[(.+)\]\((.+)\)|(.+?)(?: \((speaking|writing)\))?)(?: #(\d+))?$/
/** The picture and the colour at the end of a line, as in `{🌍 blue}`. */
const lookPart = / *\{(\S+?)(?: (\w+))?\}$/

/** Reads the outline: a heading for each tab, followed by nested lists of folders and topics. */
export function parseOutline(text: string, mistakes: Mistakes): OutlineNode[] {
  const tabs: OutlineNode[] = []
  /** The last node, after the tab and the folders that it is in. */
  let path: OutlineNode[] = []
  text.split(/\r?\n/).forEach((raw, index) => {
    const line = index + 1
    const wrong = (reason: string) => mistakes.add(outlineFile, line, reason)
    const whole = raw.trimEnd().replaceAll('\t', '  ').replace(/\s/g, ' ')
    const look = lookIn(whole, wrong)
    const named = whole.replace(lookPart, '')
    if (/[{}]/.test(named)) {
      wrong('a picture and a colour stand at the end of the line, as in {🌍 blue}')
    }
    const tab = tabLine.exec(named)
    const item = itemLine.exec(named)
    if (tab) {
      path = [{ ...tabIn(tab, wrong), ...look, line, children: [] }]
      tabs.push(path[0]!)
    } else if (item) {
      const depth = item[1]!.length / 2 + 1
      const parent = path[depth - 1]
      if (!path.length) wrong('a tab has to come first: "# Practice (tests)"')
      else if (!parent || parent.source) {
        wrong('indented wrongly: two blanks more than the folder it belongs to')
      } else {
        const node: OutlineNode = { ...itemIn(item, path[0]!), ...look, line, children: [] }
        parent.children.push(node)
        path = [...path.slice(0, depth), node]
      }
    } else if (whole) {
      wrong('neither "# Tab (kind)" nor "- Folder" nor "- [Topic](file)"')
    }
  })
  checkFolders(tabs, mistakes)
  return tabs
}

type Wrong = (reason: string) => void

function lookIn(line: string, wrong: Wrong) {
  const [, picture, given] = lookPart.exec(line) ?? []
  const color = subjectColors.find(known => known === given)
  if (given && !color) {
    wrong(`unknown colour "${given}"; known are ${subjectColors.join(', ')}`)
  }
  return { picture, color }
}

function tabIn([, linked, source, name = linked ?? '', kind = '']: RegExpExecArray, wrong: Wrong) {
  const type = tabTypes[kind]
  if (!type) {
    wrong(`unknown kind of tab "${kind}"; known are ${Object.keys(tabTypes).join(', ')}`)
  }
  return { name, type: type ?? tests, source, id: type === vocabulary ? vocabularyId : undefined }
}

function itemIn(
  [, , linked, source, folder, notebook = '', id]: RegExpExecArray,
  { type }: OutlineNode,
) {
  return {
    name: linked ?? folder ?? '',
    type: notebookTypes[notebook] ?? (type === packages ? tests : type),
    source,
    id,
  }
}

/** The ids of folders are made from their names. */
function checkFolders(siblings: readonly OutlineNode[], mistakes: Mistakes) {
  const folders = siblings.filter(({ source }) => !source)
  for (const [{ line, name }, earlier] of findDoubles(folders, each => each.name)) {
    const reason = `"${name}" is already in line ${earlier.line}; put all its topics there`
    mistakes.add(outlineFile, line, reason)
  }
  for (const { children } of siblings) checkFolders(children, mistakes)
}
