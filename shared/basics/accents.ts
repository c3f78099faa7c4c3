import { usualLetters, visibleText } from './usual-letters'

/** Letters that Unicode doesn't take apart, as people type them without such keys. */
const others: Readonly<Record<string, string>> = {
  ...{ đ: 'd', ð: 'd', ø: 'o', ł: 'l', ı: 'i' },
  ...{ æ: 'ae', þ: 'th' },
  // The hyphen of Hebrew, and the gap inside a Persian word.
  ...{ '־': ' ', '\u200c': '' },
}
const isOther = new RegExp(`[${Object.keys(others).join('')}]`, 'g')

/** Signs on letters that people leave out: accents, and the vowels of Arabic and Hebrew, but not those of Thai or Hindi. */
const accents = /(?=\p{M})[\p{Script=Inherited}\p{Script=Hebrew}]/gu

/** The text in lower case, without accents and with the usual letters, for searching. */
export const plainLetters = (text: string) =>
  usualLetters(visibleText(text).normalize('NFKD').toLowerCase())
    .replace(accents, '')
    .replace(isOther, letter => others[letter]!)
