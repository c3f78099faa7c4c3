import { LanguageId } from '../../shared/records/codes'
import { languages } from '../../shared/texts/languages'
import type { Mistakes } from '../files/mistakes'

/** The ids of the languages in which a topic's questions and answers are. */
export interface CardLanguages {
  front: number
  back: number
}

export const english: CardLanguages = { front: LanguageId.english, back: LanguageId.english }

/** Finds a language by a code such as `de` or `pt-BR`. */
export const languageOf = (code: string) =>
  languages.find(({ languageCode }) => languageCode === code)?.languageId ??
  languages.find(({ shortLanguageCode }) => shortLanguageCode === code.toLowerCase())?.languageId

/**
 * `language: de`, or `language: en => de` if the answers are in another language. Some programs write the
 * first letter of a file as a capital.
 */
const languageLine =
  /^(?:language|(?<!\S\s*)Language)\s?:[^\S\n]*(\S+)(?:[^\S\n]*=>[^\S\n]*(\S+))?[^\S\n]*$/m

/** Reads the line with the language. Returns the other lines in their places. */
export function takeLanguage(file: string, text: string, usual: CardLanguages, mistakes: Mistakes) {
  const found = languageLine.exec(text)
  if (!found) return { languages: usual, text }
  const [line, code = '', backCode = code] = found
  const idIn = (each: string) => {
    const id = languageOf(each)
    const at = text.slice(0, found.index).split('\n').length
    if (!id) mistakes.add(file, at, `unknown language "${each}"; write its code, such as "de"`)
    return id ?? usual.front
  }
  const front = idIn(code)
  const back = backCode === code ? front : idIn(backCode)
  return { languages: { front, back }, text: text.replace(line, '') }
}
