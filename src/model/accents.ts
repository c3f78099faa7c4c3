/** The text in plain letters, so that a search finds what was typed without accents; capitals stay. */
export const foldAccents = (text: string) =>
  text.normalize('NFD').replace(/\p{M}/gu, '').replaceAll('đ', 'd').replaceAll('Đ', 'D')
