/*
 * Turns a text of emoji lists into the vocabulary tables of a SQLite database. readWordLists
 * checks the text and returns its lists, which fillVocabulary then writes out as one word table
 * per language, along with shared tables for categories, cards and pictures. Names come from the
 * CLDR annotations, group names from a JSON table. The number that mediaIdOf derives from an emoji
 * ties words, cards and pictures together. fillVocabulary leans on the earlier checks, so lists
 * have to pass through readWordLists first.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type Database from 'better-sqlite3'
import type { Id } from '../src/model/fields'
import { CardData, WordCategory } from '../src/model/records'
import { languages } from '../src/texts/languages'
import { addTable } from './database'
import { Mistakes } from './mistakes'
import { codePoints, emojiPicture } from './pictures'

/**
 * An ES module has no require of its own. load needs one to read a JSON file whose path depends on
 * the locale, and to do so synchronously.
 */
const require = createRequire(import.meta.url)

/** Locales of the word lists, where they go by another name than the language code. */
const locales: Record<string, string> = { tl: 'fil', iw: 'he', 'zh-CN': 'zh', 'zh-TW': 'zh-Hant' }

interface WordList {
  group: string
  emojis: string[]
  line: number
}

/** The name of a thing in one language; the lists leave out the marks that ask for a coloured picture. */
type Names = (emoji: string) => string | undefined

/**
 * Collects the mistakes of the whole text and reports them after the last line. A heading applies
 * to the lists below it until the next heading.
 */
export function readWordLists(file: string, source: string): WordList[] {
  const mistakes = new Mistakes()
  const lists: WordList[] = []
  const seen = new Map<string, number>()
  const nameOf = namesIn('en-US')
  let group = ''
  source.split(/\r?\n/).forEach((content, index) => {
    const line = index + 1
    const heading = /^\[(\w+)\]$/.exec(content.trim())
    if (!content.trim() || content.startsWith('#')) return
    if (heading) {
      group = heading[1]!
      if (!(group in groupNames)) mistakes.add(file, line, `unknown group "${group}"`)
      return
    }
    const emojis = content.trim().split(/\s+/)
    for (const emoji of emojis) {
      // Line numbers start at 1, so a number found here is never 0 and a plain truth test is
      // enough.
      const earlier = seen.get(emoji)
      if (earlier) mistakes.add(file, line, `${emoji} is already in line ${earlier}`)
      if (!nameOf(emoji)) mistakes.add(file, line, `${emoji} has no name`)
      if (!emojiPicture(emoji)) mistakes.add(file, line, `${emoji} has no picture`)
      seen.set(emoji, line)
    }
    lists.push({ group, emojis, line })
  })
  mistakes.throwIfAny()
  return lists
}

/**
 * The order of the groups in this table matters, because fillVocabulary derives their ids from it.
 * A group added anywhere but at the end shifts the ids of those after it.
 */
const groupNames: Record<string, Record<string, string>> = JSON.parse(
  readFileSync(new URL('tables/category-names.json', import.meta.url), 'utf8'),
)

const localeOf = (languageCode: string) => locales[languageCode] ?? languageCode

function namesIn(languageCode: string): Names {
  const locale = localeOf(languageCode)
  // A regional list, such as that of Portugal, only holds what differs from the general one.
  const names = new Map([...load(locale.split('-')[0]!), ...load(locale)])
  return emoji => names.get(emoji.replaceAll('\ufe0f', ''))
}

function load(locale: string): [string, string][] {
  try {
    const { annotations } = require(`cldr-annotations-full/annotations/${locale}/annotations.json`)
    const entries = Object.entries<{ tts?: string[] }>(annotations.annotations)
    return entries.flatMap(([emoji, { tts }]) => (tts?.[0] ? [[emoji, tts[0]]] : []))
  } catch {
    // A locale without a list of its own adds nothing, and namesIn still has the general one. A
    // language with neither list gets no words, and no error tells of it.
    return []
  }
}

/** One number for an emoji, whatever the lists around it: words and learners' progress hang on it. */
const mediaIdOf = (emoji: string) =>
  codePoints(emoji)
    .filter(point => point !== 0xfe0f && point !== 0x200d)
    .reduce((id, point) => id * 2 ** 21 + point, 0)

/** From 1 to 4, by the length of the English word. */
const levelOf = (word: string) => [5, 8, 12].filter(length => word.length > length).length + 1

export function fillVocabulary(database: Database.Database, lists: readonly WordList[]) {
  const groups = Object.keys(groupNames)
  // The first group gets 100, the second 200. An unknown group would get 0, which is the parent id
  // of the groups themselves.
  const groupIdOf = (group: string) => (groups.indexOf(group) + 1) * 100
  // A list that starts with 🦁 (U+1F981, or 129409) gets the id 1129409. The first code points of
  // the lists have to differ for their ids to differ.
  const placed = lists.map(list => ({
    ...list,
    groupId: groupIdOf(list.group),
    // Its first thing names a list, so that it keeps its id when others come before it.
    id: 1_000_000 + codePoints(list.emojis[0]!)[0]!,
  }))
  const inEnglish = namesIn('en-US')
  const categories: WordCategory[] = []

  for (const { languageId, languageCode } of languages) {
    const nameOf = namesIn(languageCode)
    const table = `Language_${languageId}`
    database.exec(
      `CREATE TABLE ${table}(wordId integer PRIMARY KEY,mediaId integer,word text,` +
        'levelDifficulty integer,sample text,phoneme text,parentId integer)',
    )
    // SQLite assigns wordId itself, while sample and phoneme stay null.
    const insert = database.prepare(
      `INSERT INTO ${table}(mediaId,word,levelDifficulty,parentId) VALUES(?,?,?,?)`,
    )
    for (const { emojis, id } of placed) {
      for (const emoji of emojis) {
        const word = nameOf(emoji)
        // A language without a name for the emoji gets no row, although CardData lists the emoji
        // for all languages. The level comes from the English word everywhere: "elephant" has 8
        // letters, more than 5 but not more than 8, so it is 2.
        if (word) insert.run(mediaIdOf(emoji), word, levelOf(inEnglish(emoji)!), id)
      }
    }
    categories.push(...categoriesIn(languageId, languageCode, nameOf))
  }

  addTable(database, 'Category', WordCategory, categories)
  addTable(
    database,
    'CardData',
    CardData,
    placed.map(({ id, groupId, emojis }) =>
      CardData.create({
        id: String(id) as Id,
        parentId: String(groupId) as Id,
        cardIds: emojis.map(emoji => String(mediaIdOf(emoji)) as Id),
      }),
    ),
  )
  addPictures(database, lists)

  function categoriesIn(languageId: number, languageCode: string, nameOf: Names) {
    // Category ids stay below 10,000,000, so those of two languages can't meet: list 1129409 in
    // language 2 becomes 21129409.
    const category = (categoryId: number, parentId: number, categoryName: string) =>
      WordCategory.create({
        id: String(languageId * 10_000_000 + categoryId),
        categoryId,
        parentId,
        categoryName,
        languageId,
      })
    const locale = localeOf(languageCode)
    return [
      ...groups.map(group => {
        const name = groupNames[group]!
        // Falls back from the locale to its language and then to the group's key, as from
        // "zh-Hant" to "zh".
        return category(groupIdOf(group), 0, name[locale] ?? name[locale.split('-')[0]!] ?? group)
      }),
      ...placed.map(({ id, groupId, emojis }) => {
        // The first two emojis are taken before their names are looked up, so a missing name
        // shortens the title instead of letting the third emoji move up.
        const first = emojis.slice(0, 2).flatMap(emoji => nameOf(emoji) ?? [])
        return category(id, groupId, `${first.join(', ')} …`)
      }),
    ]
  }
}

function addPictures(database: Database.Database, lists: readonly WordList[]) {
  database.exec('CREATE TABLE Picture(mediaId integer PRIMARY KEY,image text)')
  const insert = database.prepare('INSERT INTO Picture VALUES(?,?)')
  // mediaId is the primary key, so an emoji that came up twice would make the insert fail.
  for (const emoji of lists.flatMap(({ emojis }) => emojis)) {
    insert.run(mediaIdOf(emoji), emojiPicture(emoji))
  }
}
