import { withoutVowelSigns } from '../../texts/letters'

/** Punctuation that the learner needn't type, including curly quotes. */
const signs = /[\\.,:;?!"”“'’‘]/g

/**
 * The text without this punctuation, for comparison. Some keyboards write a letter and its accent as two
 * characters.
 */
export const wordsOf = (text: string) =>
  text.normalize('NFC').replace(signs, '').replace(/\s+/g, ' ').trim().toLowerCase()

/** Vietnamese words that end in "oa", "oe" or "uy" may have their tone on either letter: "hóa", "hoá". */
const looseTone =
  /(o(?=\p{M}[ae])|u(?=\p{M}y))([\u0300\u0301\u0303\u0309\u0323])([aey])(?![\p{L}\p{M}])/gu

const spellingOf = (text: string) =>
  withoutVowelSigns(wordsOf(text).normalize('NFD').replace(looseTone, '$1$3$2')).normalize('NFC')

/** In Turkish, "I" is the capital of "ı", and "İ" that of "i". */
const turkishSpellingOf = (text: string) => spellingOf(text.toLocaleLowerCase('tr'))

/** Whether the typed text is right. Several accepted answers are separated by ` / `. */
export function isTypedRight(expected: string, typed: string) {
  const accepted = [expected, ...expected.split(/\s\/\s/)]
  return [spellingOf, turkishSpellingOf].some(spell => {
    const given = spell(typed)
    return accepted.some(answer => spell(answer) === given)
  })
}
