/** The text in lower case and without accents, for searching. */
export const plainLetters = (text: string) =>
  text.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase().replaceAll('đ', 'd')
