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
  65: 'áâãàçéêíóôõú',
}

export const specialLetters = (languageId: number) => letters[languageId] ?? ''

/** Whether the text can be typed on every keyboard, if learners can tap the special letters. */
export const canType = (text: string, special: string) =>
  new RegExp(`^[a-z0-9 ${special}]+$`, 'iu').test(text)
