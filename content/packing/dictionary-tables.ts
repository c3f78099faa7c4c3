/*
 * Writes the dictionary into two new tables, one that leads from a form to its words, and one with
 * the meanings of each word by language, kept as JSON.
 */
import type Database from 'better-sqlite3'
import { readDictionary } from '../words/dictionary'

export function fillDictionary(database: Database.Database) {
  const { forms, translations } = readDictionary()
  // The key pairs form and word, so a form can belong to several words, but the same pair twice
  // makes the insert throw.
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
