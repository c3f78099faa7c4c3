import { join } from 'node:path'
import { languages } from '../../shared/texts/languages'
import { type Files, readFiles, writtenLines } from '../files/files'
import { Mistakes } from '../files/mistakes'

const folder = join(import.meta.dirname, '..', 'dictionary')
const formFile = 'forms.txt'
const nameFile = 'names.txt'

/** A line `word = one, another`: its translations, irregular forms, or the kind of a name. */
interface WordLine {
  word: string
  values: readonly string[]
  line: number
}

/** Capitals only tell an abbreviation such as "AD" from a word such as "ad". */
const keyOf = (word: string) => (/^[A-Z]{2,}$/.test(word) ? word : word.toLowerCase())

/** Commas inside brackets are part of the translation. */
const separator = /, (?![^(]*\))/

function readLines(file: string, text: string, mistakes: Mistakes): WordLine[] {
  const seen = new Set<string>()
  return writtenLines(text).map(({ content, line }) => {
    const [word = '', list = '', ...more] = content.split(' = ').map(part => part.trim())
    const values = list.split(separator).map(value => value.trim())
    const wrong = (reason: string) => mistakes.add(file, line, reason)
    if (!word || more.length || values.some(value => !value))
      wrong('a line has to read "word = meaning, other meaning"')
    if (seen.has(keyOf(word))) wrong(`"${word}" is there twice`)
    seen.add(keyOf(word))
    return { word, values, line }
  })
}

/** The translations of words in each language, and the base forms of irregular words. */
export function readDictionary(files: Files = readFiles(folder)) {
  const mistakes = new Mistakes()
  const read = (file: string) => readLines(file, files.get(file) ?? '', mistakes)
  const forms = read(formFile)
  const names = read(nameFile)
  const translations = [...files.keys()]
    .filter(file => file !== formFile && file !== nameFile)
    .flatMap(file => {
      const language = languages.find(
        ({ shortLanguageCode }) => file === `${shortLanguageCode}.txt`,
      )
      if (!language)
        mistakes.add(file, 1, 'the name has to be the code of a language, as in fr.txt')
      const entries = new Map(read(file).map(({ word, values }) => [keyOf(word), values]))
      addNames(entries, names, file, mistakes)
      return language ? [{ language, entries }] : []
    })
  mistakes.throwIfAny()
  return { forms, translations }
}

/**
 * Adds entries for the single words of names: each word of "Buenos Aires" is explained as "Buenos
 * Aires (capitale)", unless it has an entry of its own.
 */
function addNames(
  entries: Map<string, readonly string[]>,
  names: readonly WordLine[],
  file: string,
  mistakes: Mistakes,
) {
  const found = new Map<string, string[]>()
  for (const { word: name, values, line } of names) {
    const [kind] = entries.get(values[0]!) ?? []
    if (!kind) mistakes.add(nameFile, line, `${file} has no "${values[0]}"`)
    for (const word of name.toLowerCase().split(' '))
      found.set(word, [...(found.get(word) ?? []), `${name} (${kind})`])
  }
  for (const [word, meanings] of found) if (!entries.has(word)) entries.set(word, meanings)
}
