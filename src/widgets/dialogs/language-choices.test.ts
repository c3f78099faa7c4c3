/*
 * Checks which languages are offered and which one is preselected, using three entries picked from
 * the real list by their ids.
 */
import { expect, test } from 'vitest'
import { languages } from '../../../shared/texts/languages'
import { firstChoice, languageChoices } from './language-choices'

const [english, french, vietnamese] = [16, 21, 62].map(
  id => languages.find(language => language.languageId === id)!,
)
const all = [english!, french!, vietnamese!]
const names = (question: Parameters<typeof languageChoices>[0]) =>
  languageChoices(question).map(language => language.languageName)

test('a likely language is preselected, but none only because it is the first', () => {
  // The order of `likely` decides, not that of the list: 62 wins although 16 comes first in `all`.
  expect(firstChoice({ languages: all, likely: [62, 16] })?.languageId).toBe(62)
  expect(firstChoice({ languages: all, likely: [16], withoutEnglish: true })).toBeUndefined()
  expect(firstChoice({ languages: all })).toBeUndefined()
})

test('editions that teach English do not offer it, but keep it where it holds', () => {
  const question = { languages: all, withoutEnglish: true, otherCountry: 'Other country' }
  expect(names(question)).toEqual(['Français', 'Tiếng Việt'])
  // The current language is looked up in the full list, so 16 is found although it isn't offered.
  expect(firstChoice({ ...question, current: 16 })?.languageId).toBe(16)
})

test('the last row stands for every other country and means English', () => {
  const last = languageChoices({ languages: all, otherCountry: 'Other country' }).at(-1)
  // The row is a copy of the English entry with another name and no image.
  expect(last).toMatchObject({ languageId: 16, languageName: 'Other country', image: undefined })
})
