/** Letters that Unicode doesn't take apart, as people type them without such keys. */
const others: Readonly<Record<string, string>> = {
  ...{ đ: 'd', ð: 'd', ø: 'o', ł: 'l', ı: 'i' },
  ...{ æ: 'ae', œ: 'oe', ß: 'ss', þ: 'th' },
}
const isOther = new RegExp(`[${Object.keys(others).join('')}]`, 'g')

/** Signs on letters that people leave out: accents, and the vowels of Arabic and Hebrew, but not those of Thai or Hindi. */
const accents = /(?=\p{M})[\p{Script=Inherited}\p{Script=Hebrew}]/gu

/** The text in lower case and without accents, for searching. */
export const plainLetters = (text: string) =>
  text
    .normalize('NFKD')
    .replace(accents, '')
    .toLowerCase()
    .replace(isOther, letter => others[letter]!)
