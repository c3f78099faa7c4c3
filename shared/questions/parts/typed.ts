import { LanguageId } from '../../records/codes'
import { toAmerican } from '../../texts/american'
import { withoutVowelSigns } from '../../texts/letters'

/** Punctuation that the learner needn't type, with all kinds of quotes and apostrophes. */
const signs = /[\\.,:;?!"”“„«»¿¡…'’‘ʼʻ`´·・،؛؟。、！？״׳]/g

/**
 * The text without this punctuation, for comparison. Some keyboards write a letter and its accent as two
 * characters.
 */
export const wordsOf = (text: string) =>
  text.normalize('NFC').replace(signs, '').replace(/\s+/g, ' ').trim().toLowerCase()

/** A hyphen, or the sign for a gap inside a Persian word, but not a minus. */
const joint = /([\p{L}\p{M}\p{N}])[-‐‑–—\u200c]|[-‐‑–—\u200c](?! ?\d)/gu

/** What stands before the fraction of a number, but not between its thousands. */
const decimalSign = /(?<=\p{Nd})[.,](?!\p{Nd}{3}(?!\p{Nd}))(?=\p{Nd}+(?![.,]?\p{Nd}))/gu
/** "10 000" is also written "10,000" and "10000". */
const thousandsGap = /(?<=\p{Nd})\s(?=\p{Nd}{3}(?!\p{Nd}))/gu
/** "42 km" is also written "42km". */
const unitGap = /(?<=\p{Nd})\s+(?=[\p{L}\p{Sc}%°])/gu
/** "10:30" is also written "10.30" and "1030". */
const timeSign = /(?<=\p{Nd}):(?=\p{Nd})/gu

/** Japanese keyboards also write letters as wide as a syllable, and syllables as narrow as a letter. */
const otherWidths = /[\uff00-\uffef]+/g

/** Vietnamese words that end in "oa", "oe" or "uy" may have their tone on either letter: "hóa", "hoá". */
const looseTone =
  /(o(?=\p{M}[ae])|u(?=\p{M}y))([\u0300\u0301\u0303\u0309\u0323])([aey])(?![\p{L}\p{M}])/gu

/**
 * What people write instead, since their keyboard lacks the letter or both are usual. An accent is a character
 * of its own here.
 */
const usualLetters: Readonly<Record<string, string>> = {
  ...{ ß: 'ss', œ: 'oe', 'е\u0308': 'е', '−': '-' },
  // Romanian letters have a comma below, but often get a cedilla.
  '\u0327': '\u0326',
  // Arabic without hamza, and the same letters on Persian and Urdu keyboards.
  ...{ '\u0654': '', '\u0655': '', ـ: '', ٱ: 'ا' },
  ...{ ة: 'ه', ہ: 'ه', ك: 'ک', ي: 'ی', ى: 'ی' },
  // Hindi without the lower dot, and with one sign for all nasal sounds.
  ...{ '\u093c': '', '\u0901': '\u0902', '\u200d': '' },
  ...{ ङ्: '\u0902', ञ्: '\u0902', ण्: '\u0902', न्: '\u0902', म्: '\u0902' },
}
const hasUsual = new RegExp(Object.keys(usualLetters).join('|'), 'g')

const zeros = [...'٠۰०০੦૦୦௦౦೦൦๐໐༠၀០'].map(zero => zero.charCodeAt(0))

/** The digits of other scripts follow their zero. */
function usualDigit(digit: string) {
  const value = zeros
    .map(zero => digit.charCodeAt(0) - zero)
    .find(value => value >= 0 && value < 10)
  return value === undefined ? digit : String(value)
}

/** Katakana as hiragana. */
const toHiragana = (syllable: string) => String.fromCharCode(syllable.charCodeAt(0) - 0x60)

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
  return withoutVowelSigns(letters.replace(looseTone, '$1$3$2'))
    .replace(hasUsual, letter => usualLetters[letter]!)
    .replace(/\p{Nd}/gu, usualDigit)
    .replace(/[ァ-ヶ]/g, toHiragana)
}

/**
 * The ways to read the text: a hyphen may be typed as a blank or left out, and in Turkish, "I" is the capital of
 * "ı", and "İ" that of "i".
 */
export function spellingsOf(text: string, language: number) {
  const usual = text
    .replace(otherWidths, part => part.normalize('NFKC'))
    .replace(thousandsGap, '')
    .replace(unitGap, '')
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
 * Whether the typed text is one of the accepted answers, each of which may list several, separated by ` / `. The
 * service judges the texts of strangers with this, so it takes no longer than reading them. Apps of several versions
 * judge the same challenges, so what is right has to stay right, unless it is another number.
 */
export function isTypedRight(accepted: readonly string[], typed: string, language: number) {
  const readings = (text: string) =>
    spellingsOf(isGreekCapitals(typed) ? withoutAccents(text) : text, language)
  const given = new Set(readings(typed))
  const answers = new Set(accepted.flatMap(answer => [answer, ...answer.split(/\s\/\s/)]))
  return [...answers].some(answer => readings(answer).some(each => given.has(each)))
}
