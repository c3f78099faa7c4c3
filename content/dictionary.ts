/*
 * Reads the word lists in the `dictionary` folder and fills two tables: `Form` leads from an
 * irregular form to its base word, `Meaning` from a language and a word to the meanings. Mistakes
 * are collected across all files and reported together, before any table is created.
 */
import type Database from 'better-sqlite3'
import { join } from 'node:path'
import { languages } from '../src/texts/languages'
import { type Files, readFiles } from './files'
import { Mistakes } from './mistakes'

const folder = join(import.meta.dirname, 'dictionary')
const formFile = 'forms.txt'

/** What stands behind each word of a file with lines `word = one, another`. */
type Entries = ReadonlyMap<string, readonly string[]>

/** Commas within brackets belong to the meaning. */
const separator = /, (?![^(]*\))/

function readEntries(file: string, text: string, mistakes: Mistakes): Entries {
  const entries = new Map<string, string[]>()
  text.split(/\r?\n/).forEach((content, index) => {
    // Skipped lines still count in `index`, so the reported numbers fit the file.
    if (!content.trim() || content.startsWith('#')) return
    const [word = '', list, ...more] = content.split(' = ')
    // `go = walk, run (fast, on foot)` gives the two values `walk` and `run (fast, on foot)`.
    // Without ` = ` there are no values, which is a mistake.
    const values = list?.split(separator).map(value => value.trim()) ?? []
    // Keys are in small letters, so "Go" and "go" count as the same word.
    const key = word.trim().toLowerCase()
    if (!key || more.length || !values.length || values.some(value => !value))
      mistakes.add(file, index + 1, 'a line has to read "word = meaning, other meaning"')
    if (entries.has(key)) mistakes.add(file, index + 1, `"${word}" is there twice`)
    entries.set(key, values)
  })
  return entries
}

/** The dictionary's languages with their words, and the base forms of irregular ones. */
export function readDictionary(files: Files = readFiles(folder)) {
  const mistakes = new Mistakes()
  // A file that is missing reads as empty, so the list of forms may be absent.
  const read = (file: string) => readEntries(file, files.get(file) ?? '', mistakes)
  const forms = read(formFile)
  const translations = [...files.keys()]
    .filter(file => file !== formFile)
    .flatMap(file => {
      const language = languages.find(({ shortLanguageCode }) => file === `${shortLanguageCode}.txt`)
      if (!language) mistakes.add(file, 1, 'the name has to be the code of a language, as in fr.txt')
      return language ? [{ language, entries: read(file) }] : []
    })
  mistakes.throwIfAny()
  return { forms, translations }
}

export function fillDictionary(database: Database.Database) {
  const { forms, translations } = readDictionary()
  database.exec('CREATE TABLE Form(form text, word text, PRIMARY KEY(form, word)) WITHOUT ROWID')
  const addForm = database.prepare('INSERT INTO Form VALUES(?, ?)')
  // Turned round for looking up: `go = went, gone` becomes the rows (went, go) and (gone, go). A
  // form may belong to several words, but the same pair twice breaks the primary key.
  for (const [word, others] of forms) for (const form of others) addForm.run(form, word)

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
