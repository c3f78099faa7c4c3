/** The letters that somebody types in a hurry: small ones without accents. */
export const plainLetters = (text: string) =>
  text.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase().replaceAll('đ', 'd')
