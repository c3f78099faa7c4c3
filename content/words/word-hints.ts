import type { Files } from '../files/files'
import { Mistakes } from '../files/mistakes'
import { wordsIn } from './picture-words'
import type { WordList } from './vocabulary'

/** The explanation of an English word for learners. */
export interface WordHint {
  /** The part of speech and the pronunciation, such as "verb /rʌn/". */
  phoneme: string
  sample: string
}

const hintLine = /^(.+?)(?: \((\w+)\))? (\/\S.*?\/) (.+)$/

/** The explanations by word. Every word of the lists must have one. */
export function readWordHints(
  file: string,
  files: Files,
  lists: readonly WordList[],
): Map<string, WordHint> {
  const mistakes = new Mistakes()
  const words = new Set(
    wordsIn(
      'en-US',
      lists.flatMap(list => list.pictures),
    ).values(),
  )
  const hints = new Map<string, WordHint>()
  const source = files.get(file) ?? ''
  source.split(/\r?\n/).forEach((content, index) => {
    if (!content.trim() || content.startsWith('#')) return
    const wrong = (reason: string) => mistakes.add(file, index + 1, reason)
    const [, word = '', type = 'noun', sound = '', sample = ''] =
      hintLine.exec(content.trim()) ?? []
    if (!word) wrong('a line needs the form "word /pronunciation/ Example."')
    else if (!words.has(word)) wrong(`"${word}" is no word of the vocabulary`)
    else if (hints.has(word)) wrong(`"${word}" has a line already`)
    else if (!` ${sample.toLowerCase()} `.match(`[^a-z]${word.toLowerCase()}[^a-z]`))
      wrong(`the example doesn't use "${word}"`)
    hints.set(word, { phoneme: `${type} ${sound}`, sample })
  })
  for (const word of words) if (!hints.has(word)) mistakes.add(file, 1, `"${word}" has no line`)
  mistakes.throwIfAny()
  return hints
}
