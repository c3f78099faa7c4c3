import { expect, test } from 'vitest'
import { languages } from '../../texts/languages'
import { firstChoice, languageChoices } from './language-choices'

const [english, french, vietnamese] = [16, 21, 62].map(
  id => languages.find(language => language.languageId === id)!,
)
const all = [english!, french!, vietnamese!]
const names = (question: Parameters<typeof languageChoices>[0]) =>
  languageChoices(question).map(language => language.languageName)

test('the language of the country comes first, an unknown country changes nothing', () => {
  expect(names({ languages: all, country: ' VN ' })[0]).toBe('Tiếng Việt')
  expect(names({ languages: all, country: 'xx' })).toEqual(['English', 'Français', 'Tiếng Việt'])
})

test('editions that teach English do not offer it, but keep it where it holds', () => {
  const question = { languages: all, withoutEnglish: true, otherCountry: 'Other country' }
  expect(names(question)).toEqual(['Français', 'Tiếng Việt'])
  expect(firstChoice(question)?.languageId).toBe(21)
  expect(firstChoice({ ...question, current: 16 })?.languageId).toBe(16)
})

test('the last row stands for every other country and means English', () => {
  const last = languageChoices({ languages: all, otherCountry: 'Other country' }).at(-1)
  expect(last).toMatchObject({ languageId: 16, languageName: 'Other country', image: undefined })
})
