/** Lines without an empty one between them: a question, or a list of cards. */
export interface Block {
  line: number
  lines: string[]
}

/**
 * The sign of an answer or explanation. Other programs put tabs or wide blanks after it, and invisible marks
 * before it where text runs from right to left. Chinese keyboards have wide signs.
 */
const signPart = /^[\u200E\u200F\u202A-\u202E\u2066-\u2069]*([-=!~－＝！～])(\s+|$)/

const comment = /^#+(\s|$)/

/** Splits a file at empty lines, without its comments. */
export function blocksOf(text: string): Block[] {
  const blocks: Block[] = []
  let open: Block | undefined
  text.split(/\r?\n/).forEach((raw, index) => {
    const content = raw.trim().replace(signPart, (_, sign) => `${sign.normalize('NFKC')} `)
    if (comment.test(content)) return
    if (!content) {
      open = undefined
      return
    }
    if (!open) {
      open = { line: index + 1, lines: [] }
      blocks.push(open)
    }
    open.lines.push(content)
  })
  return blocks
}

/** What can be set before a question. */
export const settings = ['type', 'id', 'picture', 'notes', 'sound', 'hear'] as const
export type Setting = (typeof settings)[number]

/** Some programs write the first letter of a line as a capital. */
const settingLine = new RegExp(`^(${settings.join('|')})\\s?[:：]\\s*(.+)$`, 'i')

/** Reads a line such as `picture: 🌕`. Both parts are empty if it sets nothing. */
export function settingIn(line: string) {
  const [, name = '', value = ''] = settingLine.exec(line) ?? []
  return { name: name.toLowerCase() as Setting | '', value }
}

/** Recordings for the question, the answer or both: `hot.mp3 => chaud.mp3`. */
export function soundsIn(value: string) {
  const [, front, back] = /^(.*?)(?:\s*=>\s*(.+))?$/.exec(value) ?? []
  return { ...(front && { front }), ...(back && { back }) }
}
