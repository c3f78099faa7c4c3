import { preferredLanguage } from '../../device/platform'
import { EditionConfig } from '../../model/edition'
import { text } from '../../texts'
import { languages } from '../../texts/languages'

/** All languages by name, but those that match the device's language come first. */
export function languagesForDevice(tag = preferredLanguage()) {
  const wanted = tag.toLowerCase()
  const [language] = wanted.split('-')
  const rank = (code: string) => (code === wanted ? 0 : code.split('-')[0] === language ? 1 : 2)
  const rankOf = ({ languageCode }: { languageCode: string }) => rank(languageCode.toLowerCase())
  return [...languages].sort((a, b) => rankOf(a) - rankOf(b))
}

/** The options for choosing the native language. Editions that teach English leave English out. */
export const nativeLanguages = () => ({
  languages: languagesForDevice(),
  ...(EditionConfig.appMode === 1
    ? { withoutEnglish: true }
    : { otherCountry: text('otherCountry') }),
})
