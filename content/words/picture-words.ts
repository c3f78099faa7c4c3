import { createRequire } from 'node:module'
import { readTable } from '../files/tables'

const require = createRequire(import.meta.url)

/** Locales of word lists that differ from the language code. */
const locales: Record<string, string> = {
  'en-US': 'en-GB',
  tl: 'fil',
  iw: 'he',
  'zh-CN': 'zh',
  'zh-TW': 'zh-Hant',
}

export const localeOf = (languageCode: string) => locales[languageCode] ?? languageCode

/** The lists leave out the characters that select the coloured version of an emoji. */
const plain = (picture: string) => picture.replaceAll('\ufe0f', '')

/**
 * Words that are missing or wrong in the lists. An empty cell means that a language has no word for
 * the picture.
 */
const [[, ...columns] = [], ...rows] = readTable('words.csv')
const ownWords = new Map(
  rows.map(([picture = '', ...words]) => [
    plain(picture),
    new Map(columns.map((language, index) => [language, words[index]])),
  ]),
)

/** Corrections for single words, or words to be left out. */
const corrections = new Map(
  readTable('corrections.csv').map(([language, picture = '', word]) => [
    `${language} ${plain(picture)}`,
    word,
  ]),
)

/** Other usual words for pictures, separated by ` / `. */
const synonyms = new Map(
  readTable('synonyms.csv').map(([language, picture = '', words = '']) => [
    `${language} ${plain(picture)}`,
    words,
  ]),
)

/** The other words that a learner may type for a picture. */
export const synonymsOf = (languageCode: string, picture: string) =>
  synonyms.get(`${languageCode.split('-')[0]} ${plain(picture)}`)

/** Pictures that also show what a word means, such as that of an owl for "bird". */
const kinds = new Map(
  readTable('kinds.csv').map(([picture = '', others = '']) => [plain(picture), others.split(' ')]),
)

export const kindsOf = (picture: string) => kinds.get(plain(picture)) ?? []

/** The words for pictures in one language. Doubtful ones are left out. */
export function wordsFor(languageCode: string, pictures: readonly string[]): Map<string, string> {
  const locale = localeOf(languageCode)
  // A regional list, such as that of Portugal, contains only the differences from the general one.
  const listed = new Map([...load(locale.split('-')[0]!), ...load(locale)])
  // Taiwan uses other characters.
  const languages =
    languageCode === 'zh-TW' ? [languageCode] : [languageCode, languageCode.split('-')[0]!]

  const sure = new Map<string, string>()
  const found = new Map<string, string>()
  for (const picture of pictures) {
    const key = plain(picture)
    const own = ownWords.get(key)
    const corrected = languages.map(language => corrections.get(`${language} ${key}`))
    const byHand =
      corrected.find(word => word !== undefined) ??
      (own && (languages.map(language => own.get(language)).find(Boolean) ?? ''))
    if (byHand) sure.set(picture, byHand)
    if (byHand !== undefined) continue
    const name = listed.get(key)?.replace(/ \(.*\)$/, '')
    // In the Hindi list, other names and the kind of thing follow.
    const word = /^hi/.test(locale) ? name?.split(', ')[0] : name
    if (word && !isCaption(word, key, locale, englishNames().get(key))) found.set(picture, word)
  }

  // If two pictures have the same name, one of them is wrong or ambiguous.
  const all = [...sure.values(), ...found.values()].map(word => word.toLowerCase())
  const isAlone = (word: string) =>
    all.indexOf(word.toLowerCase()) === all.lastIndexOf(word.toLowerCase())
  return new Map([...sure, ...[...found].filter(([, word]) => isAlone(word))])
}

function load(locale: string): [string, string][] {
  try {
    const { annotations } = require(`cldr-annotations-full/annotations/${locale}/annotations.json`)
    const entries = Object.entries<{ tts?: string[] }>(annotations.annotations)
    return entries.flatMap(([emoji, { tts }]) => (tts?.[0] ? [[emoji, tts[0]]] : []))
  } catch {
    return []
  }
}

let loaded: Map<string, string> | undefined
const englishNames = () => {
  loaded ??= new Map(load('en'))
  return loaded
}

/** Pictures of heads, which many lists call "face of a lion". */
const heads = ['🦁', '🐹', '🐨', '🐼', '🐺', '🦊', '🐻', '🦝', '🐸']
const headOf =
  /gesig$|üzü$|^muka |^cara d|hoved$|gesicht$|nägu$|^tête d|^lice |^wajah |^muso |^uso wa|galva$|snuk|fej$|gezicht$|fjes$|hode$|^głowa |^pysk |^rosto d|^față d|^cap d|^fytyrë|^hlava |obraz$|naama$|ansikte$|huvud$|^mukha |^mặt |höfuð$|andlit$|πρόσωπο|муцуна|^глава |^морда |^голова |^лице |פני |وجه|صورت|چہرہ|चेहरा|^หน้า|სახე|[头脸頭臉]$|の顔$|얼굴$/

/** Whether a text describes the picture instead of naming the thing. */
function isCaption(word: string, picture: string, locale: string, inEnglish = '') {
  const isLong = word.split(' ').length > inEnglish.split(' ').length + 2
  return (
    /[,/:;()«»"]/.test(word) ||
    (heads.includes(picture) && headOf.test(word)) ||
    // In Vietnamese, each syllable is a separate word.
    (isLong && locale !== 'vi-VN') ||
    // In the Tagalog list, words that aren't translated yet are in English.
    (locale === 'fil' && word.toLowerCase() === inEnglish.toLowerCase())
  )
}
