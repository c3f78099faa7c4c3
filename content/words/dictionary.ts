import { join } from 'node:path'
import type Database from 'better-sqlite3'
import { languages } from '../../shared/texts/languages'
import { type Files, readFiles } from '../files/files'
import { Mistakes } from '../files/mistakes'

const folder = join(import.meta.dirname, '..', 'dictionary')
const formFile = 'forms.txt'
const nameFile = 'names.txt'

/** A line `word = one, another`. */
interface Entry {
  word: string
  values: readonly string[]
  line: number
}

/** Commas inside brackets are part of the translation. */
const separator = /, (?![^(]*\))/

function readEntries(file: string, text: string, mistakes: Mistakes): Entry[] {
  const seen = new Set<string>()
  return text.split(/\r?\n/).flatMap((content, index) => {
    if (!content.trim() || content.startsWith('#')) return []
    const [word = '', list = '', ...more] = content.split(' = ').map(part => part.trim())
    const values = list.split(separator).map(value => value.trim())
    const wrong = (reason: string) => mistakes.add(file, index + 1, reason)
    if (!word || more.length || values.some(value => !value))
      wrong('a line has to read "word = meaning, other meaning"')
    if (seen.has(word.toLowerCase())) wrong(`"${word}" is there twice`)
    seen.add(word.toLowerCase())
    return [{ word, values, line: index + 1 }]
  })
}

/** The translations of words in each language, and the base forms of irregular words. */
export function readDictionary(files: Files = readFiles(folder)) {
  const mistakes = new Mistakes()
  const read = (file: string) => readEntries(file, files.get(file) ?? '', mistakes)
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
      const entries = new Map(read(file).map(({ word, values }) => [word.toLowerCase(), values]))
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
  names: readonly Entry[],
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

export function fillDictionary(database: Database.Database) {
  const { forms, translations } = readDictionary()
  database.exec('CREATE TABLE Form(form text, word text, PRIMARY KEY(form, word)) WITHOUT ROWID')
  const addForm = database.prepare('INSERT INTO Form VALUES(?, ?)')
  for (const { word, values } of forms) for (const form of values) addForm.run(form, word)

  database.exec(
    `CREATE TABLE Meaning(languageId integer, word text, meanings text,
      PRIMARY KEY(languageId, word)) WITHOUT ROWID`,
  )
  const addMeaning = database.prepare('INSERT INTO Meaning VALUES(?, ?, ?)')
  for (const { language, entries } of translations) {
    for (const [word, meanings] of entries)
      addMeaning.run(language.languageId, word, JSON.stringify(meanings))
  }
}
