import { rightToLeft } from '.'

type Direction = 'ltr' | 'rtl'

const directionAt = (letter = ''): Direction => (rightToLeft.test(letter) ? 'rtl' : 'ltr')

/**
 * The direction of a text. That of its language holds if it has letters of such a script, since an English
 * question can begin with an Arabic word. Otherwise the first letter decides, as in browsers.
 */
export function directionOf(text: string, language = ''): Direction {
  const letters: readonly string[] = text.match(/\p{L}/gu) ?? []
  const usual = /^(ar|fa|he|ur)/.test(language) ? 'rtl' : 'ltr'
  const isUsual = language !== '' && letters.some(letter => directionAt(letter) === usual)
  return isUsual ? usual : directionAt(letters[0])
}
