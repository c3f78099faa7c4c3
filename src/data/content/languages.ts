import { preferredLanguage } from '../../device/platform'
import { EditionConfig } from '../../model/edition'
import { text } from '../../texts'
import { languages } from '../../texts/languages'

/** The languages to choose from by name, behind those that the device speaks to its owner. */
export function languagesForDevice(tag = preferredLanguage()) {
  const wanted = tag.toLowerCase()
  const [language] = wanted.split('-')
  const rank = (code: string) => (code === wanted ? 0 : code.split('-')[0] === language ? 1 : 2)
  const rankOf = ({ languageCode }: { languageCode: string }) => rank(languageCode.toLowerCase())
  return [...languages].sort((a, b) => rankOf(a) - rankOf(b))
}

/** What the learner chooses the native language from, which isn't the one that an edition teaches. */
export const nativeLanguages = () => ({
  languages: languagesForDevice(),
  ...(EditionConfig.appMode === 1
    ? { withoutEnglish: true }
    : { otherCountry: text('otherCountry') }),
})
