/*
 * Splits a page into a flat list of sections, then looks up and checks what they hold. The lines
 * are read once from top to bottom, and what is not a heading goes to the section begun last.
 * Mistakes are noted while reading goes on, so one pass can report several. The check of pictures
 * and markup works on the finished sections, since it needs the other files as well.
 */
import type { Files } from '../files/files'
import type { Mistakes } from '../files/mistakes'
import { pictureProblem } from '../files/pictures'
import { checkMarkup } from './markup'

/** A section of a page: its heading, properties and text. */
export interface Section {
  name: string
  /** 1 for `#`, 2 for `##`. */
  depth: number
  line: number
  properties: readonly Property[]
  markup: string
}

interface Property {
  key: string
  value: string
  line: number
}

const heading = /^(##?)\s+(.+)$/
const unknownProperty = /^(\w+): (.+)$/

/** Reads `# Heading`, followed by properties like `picture: …` and text up to the next heading. */
export function parsePage(
  file: string,
  text: string,
  known: readonly string[],
  mistakes: Mistakes,
): Section[] {
  const sections: (Section & { properties: Property[] })[] = []
  const knownProperty = new RegExp(`^(${known.join('|')})\\s?:\\s*(.+)$`, 'i')
  text.split(/\r?\n/).forEach((content, index) => {
    const line = index + 1
    const [, marks, name] = heading.exec(content) ?? []
    const section = sections.at(-1)
    if (marks && name) {
      sections.push({ name, depth: marks.length, line, properties: [], markup: '' })
      return
    }
    if (!section) {
      if (content.trim()) mistakes.add(file, line, 'begin with a heading: "# Name"')
      return
    }
    // Properties end at the first line of text: after it, even "picture: x" is text. Known keys
    // may have capitals and a blank before the colon, as in "Picture : x", but unknown ones are
    // only noticed as "word: value".
    const found = !section.markup && (knownProperty.exec(content) ?? unknownProperty.exec(content))
    const [, given = '', value] = found || []
    const key = given.toLowerCase()
    if (!key || !value) {
      // Blank lines add nothing, so properties may still follow them, and a section with nothing
      // else counts as having no text.
      section.markup += content.trim() && `${content}\n`
      return
    }
    // A first line of text such as "Note: read this" ends up here too, since it looks like a
    // property.
    if (!known.includes(key)) {
      mistakes.add(file, line, `unknown "${given}:"; known are ${known.join(', ')}`)
    }
    section.properties.push({ key, value: value.trim(), line })
  })
  for (const { name, line, markup } of sections) {
    if (!markup) mistakes.add(file, line, `"${name}" has no text`)
  }
  return sections
}

export const propertiesOf = ({ properties }: Section, key: string) =>
  properties.filter(each => each.key === key)

/** The value of the first property with this key; empty if there is none. */
export const propertyOf = (section: Section, key: string) =>
  propertiesOf(section, key)[0]?.value ?? ''

/** Checks the pictures and formulas. */
export function checkSections(
  file: string,
  sections: readonly Section[],
  files: Files,
  mistakes: Mistakes,
) {
  for (const section of sections) {
    for (const { value } of propertiesOf(section, 'picture')) {
      const problem = pictureProblem(files, value)
      if (problem) mistakes.add(file, section.line, problem)
    }
    checkMarkup(file, section, files, mistakes)
  }
}
