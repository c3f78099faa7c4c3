import type { Mistakes } from '../files/mistakes'

/** A section of a page: its heading, properties and text. */
export interface Section {
  name: string
  /** 1 for `#`, 2 for `##`. */
  depth: number
  line: number
  facts: readonly Fact[]
  markup: string
}

export interface Fact {
  key: string
  value: string
  line: number
}

const heading = /^(##?)\s+(.+)$/
const unknownFact = /^(\w+): (.+)$/

/** Reads `# Heading`, followed by properties like `picture: …` and text up to the next heading. */
export function parsePage(file: string, source: string, known: string[], mistakes: Mistakes) {
  const sections: (Section & { facts: Fact[] })[] = []
  const fact = new RegExp(`^(${known.join('|')})\\s?:\\s*(.+)$`, 'i')
  source.split(/\r?\n/).forEach((text, index) => {
    const line = index + 1
    const [, marks, name] = heading.exec(text) ?? []
    const section = sections.at(-1)
    if (marks && name) {
      sections.push({ name, depth: marks.length, line, facts: [], markup: '' })
      return
    }
    if (!section) {
      if (text.trim()) mistakes.add(file, line, 'begin with a heading: "# Name"')
      return
    }
    const found = !section.markup && (fact.exec(text) ?? unknownFact.exec(text))
    const [, given = '', value] = found || []
    const key = given.toLowerCase()
    if (!key || !value) {
      section.markup += text.trim() && `${text}\n`
      return
    }
    if (!known.includes(key)) {
      mistakes.add(file, line, `unknown "${given}:"; known are ${known.join(', ')}`)
    }
    section.facts.push({ key, value: value.trim(), line })
  })
  for (const { name, line, markup } of sections) {
    if (!markup) mistakes.add(file, line, `"${name}" has no text`)
  }
  return sections
}

export const factsOf = ({ facts }: Section, key: string) => facts.filter(each => each.key === key)

export const factOf = (section: Section, key: string) => factsOf(section, key)[0]?.value ?? ''
