import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

const require = createRequire(import.meta.url)

/** Locales of the word lists, where they go by another name than the language code. */
const locales: Record<string, string> = {
  'en-US': 'en-GB',
  tl: 'fil',
  iw: 'he',
  'zh-CN': 'zh',
  'zh-TW': 'zh-Hant',
}

export const localeOf = (languageCode: string) => locales[languageCode] ?? languageCode

const readTable = (name: string) =>
  readFileSync(new URL(`tables/${name}`, import.meta.url), 'utf8')
    .trim()
    .split('\n')
    .map(line => line.split(','))

/** The lists leave out the marks that ask for a coloured picture. */
const plain = (picture: string) => picture.replaceAll('\ufe0f', '')

/** Words that the lists lack or call otherwise. A row stands for all languages: where it is empty, there is no word. */
const [[, ...columns] = [], ...rows] = readTable('words.csv')
const ownWords = new Map(
  rows.map(([picture = '', ...words]) => [
    plain(picture),
    new Map(columns.map((language, index) => [language, words[index]])),
  ]),
)

/** Single words to use instead of those of the lists, or to leave out. */
const corrections = new Map(
  readTable('corrections.csv').map(([language, picture = '', word]) => [
    `${language} ${plain(picture)}`,
    word,
  ]),
)

/** The words for pictures in one language. What isn't surely the word for the thing is left out. */
export function wordsIn(languageCode: string, pictures: readonly string[]): Map<string, string> {
  const locale = localeOf(languageCode)
  // A regional list, such as that of Portugal, only holds what differs from the general one.
  const listed = new Map([...load(locale.split('-')[0]!), ...load(locale)])
  // Taiwan writes other characters.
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
    const word = listed.get(key)?.replace(/ \(.*\)$/, '')
    if (word && !isCaption(word, key, locale, englishNames().get(key))) found.set(picture, word)
  }

  // Of two things with one name, one is named wrongly, or nobody could tell which is meant.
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

/** Pictures that show the head alone, which many lists name as "face of a lion". */
const heads = ['🦁', '🐹', '🐨', '🐼', '🐺', '🦊', '🐻', '🦝', '🐸']
const headOf =
  /gesig$|üzü$|^muka |^cara d|hoved$|gesicht$|nägu$|^tête d|^lice |^wajah |^muso |^uso wa|galva$|snuk|fej$|gezicht$|fjes$|hode$|^głowa |^pysk |^rosto d|^față d|^cap d|^fytyrë|^hlava |obraz$|naama$|ansikte$|huvud$|^mukha |^mặt |höfuð$|andlit$|πρόσωπο|муцуна|^глава |^морда |^голова |^лице |פני |وجه|صورت|چہرہ|चेहरा|^หน้า|სახე|[头脸頭臉]$|の顔$|얼굴$/

/** The lists describe pictures, and only most of the time with the word for the thing. */
function isCaption(word: string, picture: string, locale: string, inEnglish = '') {
  const isLong = word.split(' ').length > inEnglish.split(' ').length + 2
  return (
    /[,/:;()«»"]/.test(word) ||
    (heads.includes(picture) && headOf.test(word)) ||
    // Each syllable of a Vietnamese word stands alone.
    (isLong && locale !== 'vi-VN') ||
    // The Tagalog list is English wherever nobody has translated it yet.
    (locale === 'fil' && word.toLowerCase() === inEnglish.toLowerCase())
  )
}
