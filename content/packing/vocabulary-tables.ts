/*
 * Fills the database with the picture vocabulary. A picture's name is the key of the word maps,
 * and the mediaId made from it connects the tables for words, synonyms, pictures and card lists.
 * One pass over the languages creates a word table for each and collects its categories, which are
 * then stored together in a single table.
 */
import type Database from 'better-sqlite3'
import { CardData, WordCategory } from '../../shared/records'
import { LanguageId } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { languages } from '../../shared/texts/languages'
import type { Files } from '../files/files'
import { findPicture } from '../files/pictures'
import { kindsOf, localeOf, synonymsOf, wordsFor } from '../words/picture-words'
import { groupNames, mediaIdOf, type Vocabulary, type WordList } from '../words/vocabulary'
import { addTable } from './database'

export function fillVocabulary(
  database: Database.Database,
  { hints, lists }: Vocabulary,
  files: Files,
) {
  const pictures = lists.flatMap(list => list.pictures)
  // Needed for all languages, since the level of a word depends on its English counterpart.
  const inEnglish = wordsFor('en-US', pictures)
  addSynonyms(database, pictures)
  const categories = languages.flatMap(({ languageId, languageCode }) => {
    const words = wordsFor(languageCode, pictures)
    addWords(database, languageId, lists, words, inEnglish)
    // Hints only update existing rows, so the English words must be inserted before.
    if (languageId === LanguageId.english) addHints(database, hints)
    return categoriesIn(languageId, localeOf(languageCode), lists, words)
  })
  // The card lists are shared by all languages, so they also contain pictures that have no word in
  // some of them.
  const cardIds = lists.map(({ id, groupId, pictures }) =>
    CardData.create({
      id: String(id) as Id,
      parentId: String(groupId) as Id,
      cardIds: pictures.map(picture => String(mediaIdOf(picture)) as Id),
    }),
  )
  addTable(database, 'Category', WordCategory, categories)
  addTable(database, 'CardData', CardData, cardIds)
  addPictures(database, pictures, files)
}

/** The difficulty from 1 to 4, by the length of the English word. */
const levelOf = (word: string) => [5, 8, 12].filter(length => word.length > length).length + 1

function addWords(
  database: Database.Database,
  languageId: number,
  lists: readonly WordList[],
  words: ReadonlyMap<string, string>,
  inEnglish: ReadonlyMap<string, string>,
) {
  // SQL can't take a table name as a parameter, so the number becomes part of the statement.
  const table = `Language_${languageId}`
  database.exec(
    `CREATE TABLE ${table}(wordId integer PRIMARY KEY,mediaId integer,word text,` +
      'levelDifficulty integer,sample text,phoneme text,parentId integer)',
  )
  // Without a wordId, SQLite numbers the rows in the order of the lists. The sample and phoneme
  // stay null unless addHints sets them.
  const insert = database.prepare(
    `INSERT INTO ${table}(mediaId,word,levelDifficulty,parentId) VALUES(?,?,?,?)`,
  )
  for (const { id, pictures } of lists) {
    for (const picture of pictures) {
      const word = words.get(picture)
      // Pictures without a word in this language are left out. For "butterfly", 9 letters are more
      // than 5 and 8 but not 12, which gives level 3. A picture with a word here needs an English
      // one too.
      if (word) insert.run(mediaIdOf(picture), word, levelOf(inEnglish.get(picture)!), id)
    }
  }
}

function addSynonyms(database: Database.Database, pictures: readonly string[]) {
  database.exec(
    'CREATE TABLE Synonym(languageId integer,mediaId integer,words text,PRIMARY KEY(languageId,mediaId))',
  )
  const insert = database.prepare('INSERT INTO Synonym VALUES(?,?,?)')
  for (const { languageId, languageCode } of languages) {
    for (const picture of pictures) {
      const words = synonymsOf(languageCode, picture)
      if (words) insert.run(languageId, mediaIdOf(picture), words)
    }
  }
  // Pictures that show the same belong to no language. They are listed by their ids.
  for (const picture of pictures) {
    // In these rows, languageId is 0 and the words column holds media ids, such as "12 / 40".
    const ids = kindsOf(picture).map(mediaIdOf)
    if (ids.length) insert.run(0, mediaIdOf(picture), ids.join(' / '))
  }
}

function addHints(database: Database.Database, hints: Vocabulary['hints']) {
  const update = database.prepare(
    `UPDATE Language_${LanguageId.english} SET phoneme = ?, sample = ? WHERE word = ?`,
  )
  // A hint goes to every row with exactly this word; if there is none, nothing changes.
  for (const [word, { phoneme, sample }] of hints) update.run(phoneme, sample, word)
}

/** The groups and lists that have words in the language, in their original order. */
function categoriesIn(
  languageId: number,
  locale: string,
  lists: readonly WordList[],
  words: ReadonlyMap<string, string>,
) {
  // The same category exists once per language, so its id includes the language: category 31 of
  // language 2 becomes 20000031. This stays unique while category ids are below 10,000,000.
  const category = (categoryId: number, parentId: number, categoryName: string) =>
    WordCategory.create({
      id: String(languageId * 10_000_000 + categoryId),
      categoryId,
      parentId,
      categoryName,
      languageId,
    })
  const known = lists.flatMap(list => {
    // A list is named after its first two known words, as in "apple, pear …", or after a single
    // one. Without any, it is dropped.
    const [first, second] = list.pictures.flatMap(picture => words.get(picture) ?? [])
    return first ? [{ ...list, name: `${[first, second].filter(Boolean).join(', ')} …` }] : []
  })
  // Built from the remaining lists, so a group without words disappears too. The map keeps each
  // group once, where it first occurred.
  const groups = new Map(known.map(({ group, groupId }) => [group, groupId]))
  return [
    ...[...groups].map(([group, groupId]) => {
      // Looks for the full locale, then for its language alone, then takes English: "pt-BR", "pt",
      // "en".
      const names = groupNames[group]!
      return category(groupId, 0, names[locale] ?? names[locale.split('-')[0]!] ?? names.en!)
    }),
    ...known.map(({ id, groupId, name }) => category(id, groupId, name)),
  ]
}

function addPictures(database: Database.Database, pictures: readonly string[], files: Files) {
  database.exec('CREATE TABLE Picture(mediaId integer PRIMARY KEY,image text)')
  const insert = database.prepare('INSERT INTO Picture VALUES(?,?)')
  // The mediaId is the primary key, so a picture that stands in two lists makes the second insert
  // throw.
  for (const picture of pictures) insert.run(mediaIdOf(picture), findPicture(files, picture))
}
