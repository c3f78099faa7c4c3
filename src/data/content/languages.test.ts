/*
 * Checks the order in which languages are offered to choose from. The first table hands a tag
 * straight to languagesForDevice. The second fakes the language of the device and the reply with
 * the country, waits until that country is known and then asks nativeLanguages.
 */
import { expect, it, test, vi } from 'vitest'
import { languages } from '../../../shared/texts/languages'
import { connect } from '../../remote'
import { firstChoice } from '../../widgets/dialogs/language-choices'
import { country, followCountry } from './country'
import { languagesForDevice, nativeLanguages } from './languages'

// For 'en-VN' the region has rank 1 and the language rank 2, so Vietnamese comes before English.
it.each([
  ['zh-TW', ['zh-TW', 'zh-CN']],
  ['pt-AO', ['pt-PT', 'pt-BR']],
  ['nb-NO', ['no-NO']],
  ['nb', ['no-NO']],
  ['en-VN', ['vi-VN', 'en-US']],
  ['fr-CA', ['fr-FR']],
  ['fr-BE', ['fr-FR', 'nl-BE']],
  ['tr-DE', ['tr-TR', 'de-DE']],
  ['sv-FI', ['sv-SE', 'fi-FI']],
  ['he', ['iw']],
  ['xx', []],
  ['en-US@posix', []],
])('offers to a device in %s first %j', (tag, expected) => {
  const offered = languagesForDevice(tag)
  const first = offered.slice(0, expected.length)
  expect(first.map(({ languageCode }) => languageCode)).toEqual(expected)
  // The rest keeps the order of the full list, which is all of it for 'xx' and the malformed tag.
  expect(offered.slice(expected.length)).toEqual(languages.filter(each => !first.includes(each)))
})

test.each([
  // Not the languages whose codes look like these countries: Arabic and Catalan.
  ['AR', 'es-ES'],
  ['CA', 'en-US'],
  ['CH', 'de-DE'],
  ['TW', 'zh-TW'],
  ['BR', 'pt-BR'],
])('a learner in %s finds %s first, and the language of the device chosen', async (code, first) => {
  vi.stubGlobal('navigator', { language: 'vi-VN', onLine: true })
  connect({ fetch: async () => new Response(code) })
  followCountry()
  await vi.waitFor(() => expect(country()).toBe(code))
  const question = nativeLanguages()
  expect(question.languages[0]?.languageCode).toBe(first)
  expect(firstChoice(question)?.languageCode).toBe('vi-VN')
})
