import { EditionConfig } from '../../../shared/editions/config'
import { text } from '../../../shared/texts'
import { languages } from '../../../shared/texts/languages'
import { preferredLanguage } from '../../device/platform'
import { country } from './country'

/**
 * The languages that the learner probably speaks, the most likely first. Many devices are set to English by people
 * who speak another language, so their region counts more.
 */
function likelyLanguages(tag = preferredLanguage()) {
  const device = localeOf(tag)
  const [ofLanguage, ofRegion] = device?.language === 'en' ? [2, 1] : [1, 2]
  const rankOf = ({ languageCode }: { languageCode: string }) => {
    const { baseName, language, region } = localeOf(languageCode) ?? {}
    if (baseName === device?.baseName) return 0
    const ranks = [
      language === device?.language ? ofLanguage : 3,
      region === device?.region ? ofRegion : 3,
    ]
    return Math.min(...ranks)
  }
  // Reversed, since the more common one of two is further down: Español, not Català.
  const reversed = languages.filter(language => rankOf(language) < 3).reverse()
  return device ? reversed.sort((a, b) => rankOf(a) - rankOf(b)) : []
}

/** The locale with its region, which some devices leave out. Some report texts that are no locale. */
function localeOf(tag: string) {
  try {
    return new Intl.Locale(tag).maximize()
  } catch {
    return undefined
  }
}

/** All languages by name, but the likely ones come first. */
export const languagesForDevice = (tag?: string) => [
  ...new Set([...likelyLanguages(tag), ...languages]),
]

/** The options for choosing the native language. That of the country where the learner is comes first. */
export function nativeLanguages() {
  const local = likelyLanguages(`und-${country()}`).slice(0, 1)
  return {
    languages: [...new Set([...local, ...languagesForDevice()])],
    // Who is abroad still speaks the language of the device.
    likely: [...likelyLanguages(), ...local].map(({ languageId }) => languageId),
    // Nobody learns their own language.
    withoutEnglish: EditionConfig.appMode === 'language',
    ...(EditionConfig.appMode === 'exam' && { otherCountry: text('otherCountry') }),
  }
}
