/** Letters that Unicode doesn't take apart, as people type them without such keys. */
const others: Readonly<Record<string, string>> = {
  ...{ đ: 'd', ð: 'd', ø: 'o', ł: 'l', ı: 'i' },
  ...{ æ: 'ae', œ: 'oe', ß: 'ss', þ: 'th' },
}
export const otherLetters = Object.keys(others)
const isOther = new RegExp(`[${otherLetters.join('')}]`, 'g')

/** The text in lower case and without accents, for searching. */
export const plainLetters = (text: string) =>
  text
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(isOther, letter => others[letter]!)
