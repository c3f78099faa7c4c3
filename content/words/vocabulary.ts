import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type Database from 'better-sqlite3'
import { CardData, WordCategory } from '../../shared/records'
import { LanguageId } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { languages } from '../../shared/texts/languages'
import type { Files } from '../files/files'
import { Mistakes } from '../files/mistakes'
import { codePoints, findDrawing, findPicture } from '../files/pictures'
import { addTable } from '../packing/database'
import { localeOf, synonymsOf, wordsIn } from './picture-words'
import type { WordHint } from './word-hints'

export const wordFile = 'vocabulary.txt'
export const hintFile = 'vocabulary-hints.txt'

export interface WordList {
  group: string
  /** The emoji of the group. */
  picture: string
  pictures: string[]
  line: number
}

const isFile = (picture: string) => picture.endsWith('.svg')

export function readWordLists(file: string, files: Files): WordList[] {
  const mistakes = new Mistakes()
  const lists: WordList[] = []
  const seen = new Map<string, number>()
  let group = ''
  let picture = ''
  const source = files.get(file) ?? ''
  source.split(/\r?\n/).forEach((content, index) => {
    const line = index + 1
    const heading = /^\[(\w+)\] (\S+)$/.exec(content.trim())
    if (!content.trim() || content.startsWith('#')) return
    if (heading) {
      ;[, group = '', picture = ''] = heading
      if (!(group in groupNames)) mistakes.add(file, line, `unknown group "${group}"`)
      if (!findDrawing(files, picture)) mistakes.add(file, line, `${picture} has no picture`)
      return
    }
    const pictures = content.trim().split(/\s+/)
    const inEnglish = wordsIn('en-US', pictures)
    if (isFile(pictures[0]!)) mistakes.add(file, line, 'a list has to begin with an emoji')
    for (const picture of pictures) {
      const earlier = seen.get(picture)
      if (earlier) mistakes.add(file, line, `${picture} is already in line ${earlier}`)
      if (!inEnglish.has(picture)) mistakes.add(file, line, `${picture} has no name`)
      if (!findPicture(files, picture)) mistakes.add(file, line, `${picture} has no picture`)
      seen.set(picture, line)
    }
    lists.push({ group, picture, pictures, line })
  })
  mistakes.throwIfAny()
  return lists
}

const groupNames: Record<string, Record<string, string>> = JSON.parse(
  readFileSync(new URL('../tables/category-names.json', import.meta.url), 'utf8'),
)

/** An id that depends only on the picture, since words and learners' progress refer to it. */
const mediaIdOf = (picture: string) =>
  isFile(picture)
    ? 2 ** 50 + createHash('sha256').update(picture).digest().readUInt32BE()
    : codePoints(picture)
        .filter(point => point !== 0xfe0f && point !== 0x200d)
        .reduce((id, point) => id * 2 ** 21 + point, 0)

/** The difficulty from 1 to 4, by the length of the English word. */
const levelOf = (word: string) => [5, 8, 12].filter(length => word.length > length).length + 1

/** A word list with its ids. */
interface PlacedList extends WordList {
  groupId: number
  id: number
}

const groupIdOf = (group: string) => (Object.keys(groupNames).indexOf(group) + 1) * 100

const place = (list: WordList): PlacedList => ({
  ...list,
  groupId: groupIdOf(list.group),
  // The id depends on the first picture of the list, so that it doesn't change when lists are added.
  id: 1_000_000 + codePoints(list.pictures[0]!)[0]!,
})

/** The emoji of each group and list, by its id. */
export const categoryPictures = (lists: readonly WordList[]) =>
  new Map(
    lists.map(place).flatMap(({ groupId, id, picture, pictures }) => [
      [groupId, picture],
      [id, pictures[0]!],
    ]),
  )

export interface EnglishWord {
  word: string
  id: number
  groupId: number
  line: number
}

export function englishWords(lists: readonly WordList[]): EnglishWord[] {
  const words = wordsIn(
    'en-US',
    lists.flatMap(({ pictures }) => pictures),
  )
  return lists.map(place).flatMap(({ groupId, line, pictures }) =>
    pictures.map(picture => ({
      word: words.get(picture)!,
      id: mediaIdOf(picture),
      groupId,
      line,
    })),
  )
}

export function fillVocabulary(
  database: Database.Database,
  wordLists: readonly WordList[],
  hints: ReadonlyMap<string, WordHint>,
  files: Files,
) {
  const lists = wordLists.map(place)
  const pictures = lists.flatMap(list => list.pictures)
  const inEnglish = wordsIn('en-US', pictures)
  addSynonyms(database, pictures)
  const categories = languages.flatMap(({ languageId, languageCode }) => {
    const words = wordsIn(languageCode, pictures)
    addWords(database, languageId, lists, words, inEnglish)
    if (languageId === LanguageId.english) addHints(database, hints)
    return categoriesIn(languageId, localeOf(languageCode), lists, words)
  })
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

function addWords(
  database: Database.Database,
  languageId: number,
  lists: readonly PlacedList[],
  words: ReadonlyMap<string, string>,
  inEnglish: ReadonlyMap<string, string>,
) {
  const table = `Language_${languageId}`
  database.exec(
    `CREATE TABLE ${table}(wordId integer PRIMARY KEY,mediaId integer,word text,` +
      'levelDifficulty integer,sample text,phoneme text,parentId integer)',
  )
  const insert = database.prepare(
    `INSERT INTO ${table}(mediaId,word,levelDifficulty,parentId) VALUES(?,?,?,?)`,
  )
  for (const { id, pictures } of lists) {
    for (const picture of pictures) {
      const word = words.get(picture)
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
}

function addHints(database: Database.Database, hints: ReadonlyMap<string, WordHint>) {
  const update = database.prepare(
    `UPDATE Language_${LanguageId.english} SET phoneme = ?, sample = ? WHERE word = ?`,
  )
  for (const [word, { phoneme, sample }] of hints) update.run(phoneme, sample, word)
}

/** The groups and lists that have words in the language, in their original order. */
function categoriesIn(
  languageId: number,
  locale: string,
  lists: readonly PlacedList[],
  words: ReadonlyMap<string, string>,
) {
  const category = (categoryId: number, parentId: number, categoryName: string) =>
    WordCategory.create({
      id: String(languageId * 10_000_000 + categoryId),
      categoryId,
      parentId,
      categoryName,
      languageId,
    })
  const known = lists.flatMap(list => {
    const [first, second] = list.pictures.flatMap(picture => words.get(picture) ?? [])
    return first ? [{ ...list, name: `${[first, second].filter(Boolean).join(', ')} …` }] : []
  })
  const groups = [...new Set(known.map(({ group }) => group))]
  return [
    ...groups.map(group => {
      const name = groupNames[group]!
      return category(groupIdOf(group), 0, name[locale] ?? name[locale.split('-')[0]!] ?? name.en!)
    }),
    ...known.map(({ id, groupId, name }) => category(id, groupId, name)),
  ]
}

function addPictures(database: Database.Database, pictures: readonly string[], files: Files) {
  database.exec('CREATE TABLE Picture(mediaId integer PRIMARY KEY,image text)')
  const insert = database.prepare('INSERT INTO Picture VALUES(?,?)')
  for (const picture of pictures) insert.run(mediaIdOf(picture), findPicture(files, picture))
}
