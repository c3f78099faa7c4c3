import { type Files, writtenLines } from '../files/files'
import { Mistakes } from '../files/mistakes'

/** The explanation of an English word for learners. */
export interface WordHint {
  /** The part of speech and the pronunciation, such as "verb /rʌn/". */
  phoneme: string
  sample: string
}

const hintFile = 'vocabulary-hints.txt'
const hintLine = /^(.+?)(?: \((\w+)\))? (\/\S.*?\/) (.+)$/

/** Reads the hints. Each of these words must have one. */
export function readWordHints(files: Files, words: ReadonlySet<string>): Map<string, WordHint> {
  const mistakes = new Mistakes()
  const hints = new Map<string, WordHint>()
  for (const { content, line } of writtenLines(files.get(hintFile) ?? '')) {
    const wrong = (reason: string) => mistakes.add(hintFile, line, reason)
    const [, word = '', type = 'noun', sound = '', sample = ''] = hintLine.exec(content) ?? []
    if (!word) wrong('a line needs the form "word /pronunciation/ Example."')
    else if (!words.has(word)) wrong(`"${word}" is no word of the vocabulary`)
    else if (hints.has(word)) wrong(`"${word}" has a line already`)
    else if (!` ${sample.toLowerCase()} `.match(`[^a-z]${word.toLowerCase()}[^a-z]`))
      wrong(`the example doesn't use "${word}"`)
    hints.set(word, { phoneme: `${type} ${sound}`, sample })
  }
  for (const word of words) {
    if (!hints.has(word)) mistakes.add(hintFile, 1, `"${word}" has no line`)
  }
  mistakes.throwIfAny()
  return hints
}
