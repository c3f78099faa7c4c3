import { withoutVowelSigns } from '../texts/letters'

/** Marks for direction, blanks without width, and places for hyphens: nobody sees them. */
const unseen = /[\u00ad\u061c\u200b\u200e\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g

/**
 * Signs for several letters, and for a letter in its place in the word. Japanese keyboards also write letters as wide
 * as a syllable, and syllables as narrow as a letter.
 */
const otherForms = /[\ufb00-\ufdff\ufe70-\ufefc\uff00-\uffef]+/g

/** The text without what only the computer sees. */
export const visibleText = (text: string) =>
  text
    .replace(unseen, '')
    .replace(otherForms, part => part.normalize('NFKC'))
    // Two signs that look like one.
    .replaceAll('เเ', 'แ')

/**
 * What people write instead, since their keyboard lacks the letter or both are usual. An accent is a character
 * of its own here.
 */
const usual: Readonly<Record<string, string>> = {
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
const hasUsual = new RegExp(Object.keys(usual).join('|'), 'g')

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

/**
 * The letters that all usual spellings of a text have in common, for typed answers and searches. The text is visible
 * and in small letters, and its accents are characters of their own.
 */
export const usualLetters = (text: string) =>
  withoutVowelSigns(text)
    .replace(hasUsual, letter => usual[letter]!)
    .replace(/\p{Nd}/gu, usualDigit)
    .replace(/[ァ-ヶ]/g, toHiragana)
