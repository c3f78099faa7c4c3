import { groupBy } from '../../../shared/basics/group'
import { wordSound } from '../../../shared/basics/media'
import { markPicture } from '../../../shared/basics/picture-marks'
import { isListeningEdition } from '../../../shared/editions/config'
import { subjectColors, toAvatar } from '../../../shared/learning/topic-look'
import { setChildTopics } from '../../../shared/learning/topics'
import { Card, Topic } from '../../../shared/records'
import { LanguageId, SourceCode, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { languages } from '../../../shared/texts/languages'
import { appId } from '../../core/edition'
import { settings } from '../../core/settings'
import type { StorageError } from '../../storage/connection'
import { among } from '../../storage/store'
import { databases } from '../sync/databases'
import type { ContentSource } from './source'

const { english } = LanguageId

export const vocabularyId: Id = '16'

/** Higher ids belong to other databases. Without this check, all words would be loaded for nothing. */
const mayHave = (ids: readonly Id[]) => ids.some(id => Number(id) < 2 ** 51)

/** Without a network or room, the words aren't on the device yet. Reviews and other topics don't wait for them. */
function noneYet(error: unknown): [] {
  const { problem } = error as Partial<StorageError>
  if (problem === 'content' || problem === 'full') return []
  throw error
}

/** English words with translation and picture, grouped by category. */
export const vocabulary: ContentSource = {
  code: SourceCode.vocabulary,

  async topicsBelow(parentIds) {
    return (await loadCategories()).filter(({ parentId }) => parentIds.includes(parentId!))
  },

  async topics(ids) {
    if (!mayHave(ids)) return []
    const known = [vocabularyRoot(), ...(await loadCategories().catch(noneYet))]
    return known.filter(({ id }) => ids.includes(id!))
  },

  async lists(parentIds) {
    const lists = new Map(parentIds.map((parentId): [Id, Id[]] => [parentId, []]))
    const rows = await databases().vocabulary.query(
      `SELECT CAST(native.parentId AS TEXT) AS parentId, CAST(mediaId AS TEXT) AS cardId
       FROM ${wordPairs()} WHERE ${among('native.parentId')} ORDER BY target.levelDifficulty`,
      [parentIds],
    )
    for (const { parentId, cardId } of rows) lists.get(String(parentId))?.push(String(cardId))
    return [...lists]
      .filter(([, cardIds]) => cardIds.length)
      .map(([parentId, cardIds]) => ({ parentId, cardIds, database: this.code }))
  },

  async cards(ids) {
    if (!mayHave(ids)) return []
    const language = nativeLanguage()
    // Learners also meet words that their language lacks: in reviews after they have changed it, and in shared links.
    const query = databases().vocabulary.query(
      `SELECT CAST(mediaId AS TEXT) AS id, CAST(target.parentId AS TEXT) AS parentId,
         target.word AS frontText, target.phoneme AS frontHint,
         target.levelDifficulty AS difficultyLevel,
         native.word AS backText, target.sample AS backHint, image AS backImage
       FROM Language_${english} AS target LEFT JOIN Language_${language} AS native USING(mediaId)
         LEFT JOIN Picture USING(mediaId) WHERE ${among('mediaId')}`,
      [ids],
    )
    const words = await query.catch(noneYet)
    if (!words.length) return []
    // The picture is the answer where there is no translation. For English speakers, it would repeat the question.
    const pictured = words.filter(({ backText }) => language === english || !backText)
    const kinds = pictured.length ? [await loadKinds(pictured.map(({ id }) => String(id)))] : []
    const alsoRight = [await loadSynonyms(ids), ...kinds]
    return words.map(word =>
      Card.create({
        ...withoutNulls(word),
        code: alsoRight.flatMap(answers => answers.get(String(word.id)) ?? []).join('\n'),
        ...splitType(String(word.frontHint ?? '')),
        ...(pictured.includes(word) && word.backImage ? { backText: '' } : {}),
        frontLanguage: english,
        backLanguage: language,
        orderIndex: 1,
        type: TopicType.vocabulary,
        database: this.code,
      }),
    )
  },
}

/**
 * Other words that are right, by the id of the card: those of the language in which learners type, and those of the
 * other one, which are only kept out of the wrong choices.
 */
async function loadSynonyms(ids: readonly Id[]): Promise<Map<string, string[]>> {
  const native = nativeLanguage()
  // Listening editions ask for the English word.
  const typed = isListeningEdition() ? english : native
  const rows = await databases().vocabulary.query(
    `SELECT CAST(mediaId AS TEXT) AS id, words, languageId = ${typed} AS isTyped FROM Synonym
     WHERE languageId IN (${english}, ${native}) AND ${among('mediaId')}`,
    [ids],
  )
  const wordsOf = ({ isTyped, words }: (typeof rows)[number]) =>
    isTyped ? String(words) : untyped(String(words))
  const synonyms = groupBy(rows, ({ id }) => String(id))
  return new Map([...synonyms].map(([id, found]) => [id, found.map(wordsOf)]))
}

/** Nobody can type an answer that begins with a picture. An empty one doesn't show. */
const untyped = (words: string) =>
  words
    .split(' / ')
    .map(word => markPicture('') + word)
    .join('\n')

/** Other pictures that are right for a word, such as that of an owl for "bird", by the id of its card. */
async function loadKinds(ids: readonly Id[]): Promise<Map<string, string>> {
  const { vocabulary: database } = databases()
  const rows = await database.query(
    `SELECT CAST(mediaId AS TEXT) AS id, words FROM Synonym WHERE languageId = 0 AND ${among('mediaId')}`,
    [ids],
  )
  const kinds = rows.map(({ id, words }) => [String(id), String(words).split(' / ')] as const)
  const pictures = await database.query(
    `SELECT CAST(mediaId AS TEXT) AS id, image FROM Picture WHERE ${among('mediaId')}`,
    [kinds.flatMap(([, others]) => others)],
  )
  const imageOf = new Map(pictures.map(({ id, image }) => [id, markPicture(String(image))]))
  return new Map(
    kinds.map(([id, others]) => [id, others.flatMap(each => imageOf.get(each) ?? []).join('\n')]),
  )
}

/** The translation of the first of these words that is in the vocabulary. */
export async function findPackedWord(
  words: readonly string[],
  languageId: number,
  from: number = english,
) {
  const known = languages.map(language => language.languageId)
  if (!known.includes(languageId) || !known.includes(from)) return []
  const found = await databases().vocabulary.query(
    `SELECT lower(target.word) AS word, native.word AS meaning
     FROM Language_${languageId} AS native JOIN Language_${from} AS target USING(mediaId)
     WHERE ${among('lower(target.word)')}`,
    [words],
  )
  const first = words.find(word => found.some(row => row.word === word))
  return found.filter(({ word }) => word === first).map(({ meaning }) => String(meaning))
}

/** The topics that contain the vocabulary. It is translated into each learner's own language. */
export const vocabularyRoot = () =>
  Topic.create({
    id: vocabularyId,
    parentId: appId(),
    avatar: 'images/icon/vocabulary.svg',
    name: text('vocabulary'),
    priority: 1,
    type: TopicType.vocabulary,
    database: SourceCode.vocabulary,
  })

/** This becomes part of a table name, so it must be a language that the vocabulary has. */
function nativeLanguage() {
  const { nativeLangId } = settings()
  return languages.some(({ languageId }) => languageId === nativeLangId) ? nativeLangId : english
}

const wordPairs = () =>
  `Language_${nativeLanguage()} AS native JOIN Language_${english} AS target USING(mediaId)`

/**
 * All categories: the top-level ones, which include the words of their subcategories, and the
 * subcategories.
 */
async function loadCategories(): Promise<Topic[]> {
  const { vocabulary: database } = databases()
  const [rows, counts] = await Promise.all([
    database.query('SELECT categoryId, categoryName, parentId FROM Category WHERE languageId = ?', [
      nativeLanguage(),
    ]),
    database.query(
      `SELECT native.parentId AS id, count(*) AS words FROM ${wordPairs()} GROUP BY native.parentId`,
    ),
  ])
  const wordsOf = new Map(counts.map(({ id, words }) => [Number(id), Number(words)]))
  const categories = rows.map(({ categoryId, categoryName, parentId }, index) => {
    const id = String(categoryId)
    const isGroup = Number(parentId) === 0
    const color = subjectColors[(Number(isGroup ? id : parentId) / 100) % subjectColors.length]!
    const totalCardNum = wordsOf.get(Number(categoryId)) ?? 0
    return Topic.create({
      id,
      parentId: isGroup ? vocabularyId : String(parentId),
      avatar: toAvatar({ picture: `images/topics/words-${id}.svg`, color }),
      name: String(categoryName),
      childIds: totalCardNum ? [id] : [],
      totalCardNum,
      orderIndex: index + 1,
      type: TopicType.vocabulary,
      database: SourceCode.vocabulary,
    })
  })
  for (const category of categories) {
    const members = categories.filter(({ parentId }) => parentId === category.id)
    if (!members.length) continue
    setChildTopics(category, members)
    category.description = JSON.stringify(archivesOf(category.id!))
    category.childIds = members.flatMap(({ id, totalCardNum }) => (totalCardNum ? [id!] : []))
    category.totalCardNum = members.reduce((sum, member) => sum + member.totalCardNum, 0)
  }
  return categories
}

/** The recordings of the words and, where learners hear them, of their examples. */
const archivesOf = (id: Id) => ({
  audio: wordSound(`${id}.zip`),
  ...(isListeningEdition() && { speech: `speech/words-${id}.zip` }),
})

/** The part of speech precedes the pronunciation, as in "verb /rʌn/". */
function splitType(hint: string): Partial<Card> {
  const [, typeOfWord = '', frontHint = hint] = /^(\w+) (\/.*)$/s.exec(hint) ?? []
  return { typeOfWord, frontHint }
}

const withoutNulls = (row: object): Partial<Card> =>
  Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null))
