/** The letters of a language that other keyboards lack, by language id. */
const letters: Readonly<Record<number, string>> = {
  9: 'àçèéíïòóúü',
  12: 'čćđšž',
  13: 'áčďéěíňóřšťúůýž',
  14: 'æøå',
  15: 'éëïóöü',
  18: 'äõöü',
  20: 'äåö',
  21: 'àâæçéèêëîïôœùûü',
  24: 'äöüß',
  30: 'áéíóöőúüű',
  34: 'àèéìòù',
  44: 'æøå',
  46: 'ąćęłńóśźż',
  47: 'áâãàçéêíóôõú',
  48: 'ăâîșț',
  51: 'áäčďéíĺľňóôŕšťúýž',
  52: 'čšž',
  53: 'áéíñóúü',
  55: 'åäö',
  59: 'çğıöşü',
  // With the tones, each of which can be on any vowel.
  62: 'ăâđêôơư\u0300\u0301\u0303\u0309\u0323',
  65: 'áâãàçéêíóôõú',
}

export const specialLetters = (languageId: number) => letters[languageId] ?? ''

/** Arabic and Hebrew are mostly written without the signs for vowels. */
export const withoutVowelSigns = (text: string) =>
  text.replace(/[\u064b-\u0652\u0670\u05b0-\u05bd\u05bf\u05c1\u05c2\u05c7]/g, '')

/** The special letters of a language, and any others that the text has, with the signs on them. */
export function lettersFor(text: string, languageId: number) {
  const usual = specialLetters(languageId)
  // The small form of "İ" would have a second dot.
  const small = withoutVowelSigns(text).toLowerCase().replaceAll('i\u0307', 'i')
  const signs: readonly string[] = usual.match(/\p{M}/gu) ?? []
  const withoutSigns = (letter: string) =>
    [...letter.normalize('NFD')]
      .filter(part => !signs.includes(part))
      .join('')
      .normalize('NFC')
  const others = [...new Set(small)].filter(
    letter => /[\p{L}\p{M}]/u.test(letter) && !canType(withoutSigns(letter), usual),
  )
  return [...usual, ...others.sort()]
}

/** Whether the text can be typed on every keyboard, if learners can tap the special letters. */
export const canType = (text: string, special: string) =>
  new RegExp(`^[a-z0-9 ${special}]+$`, 'iu').test(text)

/** Whether the text consists of words or a number, without signs that would have to be typed exactly. */
export const isWritten = (text: string) =>
  /^[\p{L}\p{M}\d '’.!?-]+$/u.test(text) &&
  /[\p{L}\d]/u.test(text) &&
  !/\d['’.!?-]|['’.!?-]\d/.test(text)

/** Whether each letter can have its own place. In some scripts they are joined, or carry further signs. */
export const standsApart = (text: string) =>
  !/[\p{M}\p{Script=Arabic}\p{Script=Hebrew}]/u.test(text)
