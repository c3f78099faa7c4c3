import { WireFailure } from './failure'
import type { Writer } from './writer'

// Characters that old web views damage, by browser family. The separator and the escape character are
// always escaped.
const fragile = {
  android: fragilePattern('\\u0080-\\uffff'),
  chrome11: fragilePattern('\\u0300-\\uffff'),
  webkit: fragilePattern(
    '\\u0300-\\u03ff\\u0590-\\u06ff\\u0730-\\u074a\\u07eb-\\u07f3\\u0940-\\u0963\\u0980-\\u09ff' +
      '\\u0a00-\\u0a7f\\u0b00-\\u0b7f\\u0e00-\\u0e7f\\u0f00-\\u0fff\\u1900-\\u194f\\u1a00-\\u1a1f' +
      '\\u1b00-\\u1b7f\\u1cda-\\u1cdc\\u1dc0-\\u1dff\\u1f00-\\u206f\\u20d0-\\u214f\\u2300-\\u23ff' +
      '\\u2a00-\\u2aff\\u3000-\\u303f\\uaab2-\\uaab4\\ud800-\\uffff',
  ),
  other: fragilePattern('\\ud800-\\uffff'),
}

function fragilePattern(ranges: string) {
  return new RegExp(`[\\0\\\\|${ranges}]`, 'g')
}

function fragileFor(userAgent: string) {
  const agent = userAgent.toLowerCase()
  if (agent.includes('android')) return fragile.android
  if (agent.includes('chrome/11')) return fragile.chrome11
  return agent.includes('webkit') ? fragile.webkit : fragile.other
}

const shortEscapes: Record<string, string> = { '\0': '\\0', '\\': '\\\\', '|': '\\!' }

export function formatRequest(
  strings: readonly string[],
  values: readonly (string | number)[],
  userAgent: string,
) {
  const pattern = fragileFor(userAgent)
  const table = strings.map(text => text.replace(pattern, escaped))
  return `${[7, 0, strings.length, ...table].join('|')}|${values.join('|')}|`
}

const escaped = (character: string) =>
  shortEscapes[character] ?? `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`

/** Splits a request into its parts, which aren't validated yet. */
export function parseRequest(text: string) {
  const tokens = text.split('|')
  if (tokens.length < 4 || tokens.pop() !== '') throw foreign('Not a whole request')
  if (tokens[0] !== '7' || tokens[1] !== '0') {
    throw new WireFailure('version', 'Expecting version 7 without flags.')
  }
  const count = Number(tokens[2])
  if (!Number.isInteger(count) || count < 0 || count > tokens.length - 3) {
    throw foreign('An impossible number of texts')
  }
  return { strings: tokens.slice(3, 3 + count).map(unescaped), values: tokens.slice(3 + count) }
}

function unescaped(text: string) {
  if (!text.includes('\\')) return text
  return text.replace(/\\(u[0-9a-fA-F]{4}|[\s\S]?)/g, (_, code: string) => {
    if (code.length === 5) return String.fromCharCode(Number.parseInt(code.slice(1), 16))
    const meaning = { 0: '\0', '\\': '\\', '!': '|' }[code]
    if (meaning === undefined) throw foreign('An unknown escape')
    return meaning
  })
}

/** How much is converted at a time. */
const manyValues = 500
/** In characters. */
const longTexts = 50_000

/** The text of a reply. It grows while the values are written, since short lists are much quicker to convert than a long one. */
export class ReplyText {
  private values = ''
  private strings = ''

  /** Moves what was written into the reply, which is read from its end. */
  take(writer: Writer) {
    const { strings, values } = writer
    if (values.length) this.values = `${elementsText(values.reverse())},${this.values}`
    if (strings.length) this.strings += `${this.strings && ','}${elementsText(strings)}`
    values.length = 0
    strings.length = 0
    writer.textLength = 0
  }

  /** The same, if enough was written to be worth it. */
  takeIfLong(writer: Writer) {
    if (writer.values.length > manyValues || writer.textLength > longTexts) this.take(writer)
  }

  toString() {
    return `[${this.values}[${this.strings}],0,7]`
  }
}

const elementsText = (list: readonly (string | number)[]) => JSON.stringify(list).slice(1, -1)

/** Parses the array of a reply. Long ones may be JavaScript instead of JSON. */
export function parseReply(text: string): unknown[] {
  let values: unknown
  try {
    values = JSON.parse(text)
  } catch {
    values = new ScriptArray(text).parse()
  }
  if (!Array.isArray(values)) throw foreign('Not a reply')
  return values
}

/**
 * Parses JavaScript arrays of numbers, texts and arrays without executing them. Supports both types of
 * quotes, `\x` and `\u` escapes, texts joined by `+` and arrays joined by `.concat(...)`.
 */
class ScriptArray {
  private at = 0

  constructor(private readonly text: string) {}

  parse() {
    const values = this.array(0)
    this.skipSpace()
    if (this.at < this.text.length) throw this.foreign()
    return values
  }

  /** An array, including those that are joined to it. */
  private array(depth: number): unknown[] {
    const values = this.bracketed(depth)
    while (this.accept('.concat(')) {
      do {
        for (const value of this.bracketed(depth)) values.push(value)
      } while (this.accept(','))
      this.expect(')')
    }
    return values
  }

  private bracketed(depth: number) {
    this.expect('[')
    const values: unknown[] = []
    while (!this.accept(']')) {
      if (values.length > 0) this.expect(',')
      values.push(this.value(depth))
    }
    return values
  }

  private value(depth: number) {
    this.skipSpace()
    const next = this.text[this.at]
    if (next === '"' || next === "'") return this.joinedText()
    // Only the array of texts is nested.
    if (next === '[' && depth === 0) return this.array(depth + 1)
    return this.number()
  }

  private number() {
    const digits = /-?\d+(\.\d+)?([eE][+-]?\d+)?/y
    digits.lastIndex = this.at
    const found = digits.exec(this.text)
    if (!found) throw this.foreign()
    this.at = digits.lastIndex
    return Number(found[0])
  }

  private joinedText() {
    let text = this.quoted()
    while (this.accept('+')) text += this.quoted()
    return text
  }

  private quoted() {
    this.skipSpace()
    const quote = this.text[this.at]
    if (quote !== '"' && quote !== "'") throw this.foreign()
    let end = this.at + 1
    while (end < this.text.length && this.text[end] !== quote) {
      end += this.text[end] === '\\' ? 2 : 1
    }
    if (end >= this.text.length) throw this.foreign()
    const inside = this.text.slice(this.at + 1, end)
    this.at = end + 1
    return inside.replace(escapes, (_, code: string) => this.meaning(code))
  }

  private meaning(code: string) {
    if (code.length > 1) return String.fromCharCode(Number.parseInt(code.slice(1), 16))
    if (code === 'x' || code === 'u') throw this.foreign()
    return controls[code] ?? code
  }

  private accept(text: string) {
    this.skipSpace()
    if (!this.text.startsWith(text, this.at)) return false
    this.at += text.length
    return true
  }

  private expect(text: string) {
    if (!this.accept(text)) throw this.foreign()
  }

  private skipSpace() {
    while (' \t\r\n'.includes(this.text[this.at] ?? '-')) this.at++
  }

  private foreign() {
    return foreign(`Not a reply from character ${this.at}`)
  }
}

const escapes = /\\(x[0-9a-fA-F]{2}|u[0-9a-fA-F]{4}|[\s\S])/g
const controls: Record<string, string> = {
  0: '\0',
  b: '\b',
  f: '\f',
  n: '\n',
  r: '\r',
  t: '\t',
  v: '\v',
}

function foreign(message: string) {
  return new WireFailure('foreign', message)
}
