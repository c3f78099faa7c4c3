import { usualLetters, visibleText } from '../../basics/usual-letters'
import { LanguageId } from '../../records/codes'
import { toAmerican } from '../../texts/american'

/** Punctuation that the learner needn't type, with all kinds of quotes and apostrophes. */
const signs = /[\\.,:;?!"”“„«»¿¡…'’‘ʼʻ`´·・،؛؟。、！？״׳]/g

/**
 * The text without this punctuation, for comparison. Some keyboards write a letter and its accent as two
 * characters.
 */
export const wordsOf = (text: string) =>
  text.normalize('NFC').replace(signs, '').replace(/\s+/g, ' ').trim().toLowerCase()

/** A hyphen, also that of Hebrew, or the sign for a gap inside a Persian word, but not a minus. */
const joint = /([\p{L}\p{M}\p{N}])[-‐‑–—־\u200c]|[-‐‑–—־\u200c](?! ?\d)/gu

/** What stands before the fraction of a number, but not between its thousands. */
const decimalSign = /(?<=\p{Nd})[.,](?!\p{Nd}{3}(?!\p{Nd}))(?=\p{Nd}+(?![.,]?\p{Nd}))/gu
/** "10 000" is also written "10,000" and "10000". */
const thousandsGap = /(?<=\p{Nd})\s(?=\p{Nd}{3}(?!\p{Nd}))/gu
/** "42 km" is also written "42km". */
const unitGap = /(?<=\p{Nd})\s+(?=[\p{L}\p{Sc}%°])/gu
/** "10:30" is also written "10.30" and "1030". */
const timeSign = /(?<=\p{Nd}):(?=\p{Nd})/gu

/** Vietnamese words that end in "oa", "oe" or "uy" may have their tone on either letter: "hóa", "hoá". */
const looseTone =
  /(o(?=\p{M}[ae])|u(?=\p{M}y))([\u0300\u0301\u0303\u0309\u0323])([aey])(?![\p{L}\p{M}])/gu

const serbian = 'абвгдђежзијклљмнњопрстћуфхцчџш'
const inLatin = 'a b v g d đ e ž z i j k l lj m n nj o p r s t ć u f h c č dž š'.split(' ')

/** Spellings of the same language that are all right. */
const languageRules: Readonly<Record<number, (text: string) => string>> = {
  [LanguageId.arabic]: text => text.replace(/آ/g, 'ا'),
  [LanguageId.english]: toAmerican,
  // Many blanks may be left out.
  [LanguageId.korean]: text => text.replaceAll(' ', ''),
  [LanguageId.serbian]: text =>
    text.replace(/[а-џ]/g, letter => inLatin[serbian.indexOf(letter)] ?? letter),
}

/** The words with the letters that all their usual spellings have in common. */
function withUsualLetters(words: string, language: number) {
  const letters = (languageRules[language]?.(words) ?? words).normalize('NFD')
  return usualLetters(letters.replace(looseTone, '$1$3$2'))
}

/**
 * The ways to read the text: a hyphen may be typed as a blank or left out, and in Turkish, "I" is the capital of
 * "ı", and "İ" that of "i".
 */
export function spellingsOf(text: string, language: number) {
  const usual = visibleText(text).replace(thousandsGap, '').replace(unitGap, '')
  const readings = [usual, usual.replace(timeSign, '.'), usual.toLocaleLowerCase('tr')]
  const words = new Set(readings.map(each => wordsOf(each.replace(decimalSign, '٫'))))
  const joined = [...words].flatMap(each =>
    [' ', ''].map(gap => each.replace(joint, (_, before = '') => before + gap)),
  )
  return [...new Set(joined)].map(each =>
    withUsualLetters(each.replace(/ +/g, ' ').trim(), language),
  )
}

/** Greek words have no accents in capitals. */
const isGreekCapitals = (text: string) =>
  /\p{Script=Greek}/u.test(text) && text === text.toUpperCase()

const withoutAccents = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '')

/**
 * Whether the typed text is one of the accepted answers, each of which may list several, separated by ` / `. It has to
 * be quick for any text, since the service judges those of strangers. Don't make it stricter: apps of several versions
 * judge the same challenges.
 */
export function isTypedRight(accepted: readonly string[], typed: string, language: number) {
  const readings = (text: string) =>
    spellingsOf(isGreekCapitals(typed) ? withoutAccents(text) : text, language)
  const given = new Set(readings(typed))
  const answers = new Set(accepted.flatMap(answer => [answer, ...answer.split(/\s\/\s/)]))
  return [...answers].some(answer => readings(answer).some(each => given.has(each)))
}
