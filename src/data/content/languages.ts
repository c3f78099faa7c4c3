import { preferredLanguage } from '../../device/platform'
import { languages } from '../../texts/languages'

/** The languages to choose from by name, behind those that the device speaks to its owner. */
export function languagesForDevice(tag = preferredLanguage()) {
  const wanted = tag.toLowerCase()
  const [language] = wanted.split('-')
  const rank = (code: string) => (code === wanted ? 0 : code.split('-')[0] === language ? 1 : 2)
  const rankOf = ({ languageCode }: { languageCode: string }) => rank(languageCode.toLowerCase())
  return [...languages].sort((a, b) => rankOf(a) - rankOf(b))
}
