import { LanguageId } from '../../model/records/codes'

/** The fields of a language that the picker uses. */
export interface LanguageChoice {
  languageId: number
  languageName: string
  languageCode: string
  shortLanguageCode: string
  image?: string
}

export interface LanguageQuestion<L extends LanguageChoice = LanguageChoice> {
  languages: L[]
  /** The id of the current language. */
  current?: number
  /** Leaves English out, for editions that teach it. */
  withoutEnglish?: boolean
  /** The text of an additional last row, for languages that aren't in the list. It selects English. */
  otherCountry?: string
  /** A country code; its language is listed right after the current one. */
  country?: string
}

const { english } = LanguageId

export function languageChoices<L extends LanguageChoice>(question: LanguageQuestion<L>): L[] {
  const { languages, withoutEnglish, otherCountry } = question
  const offered = languages.filter(language => !withoutEnglish || language.languageId !== english)
  const fallback = languages.find(language => language.languageId === english)
  if (!withoutEnglish && otherCountry && fallback) {
    offered.push({ ...fallback, languageName: otherCountry, image: undefined })
  }
  const country = question.country?.trim().toLowerCase()
  const isOfCountry = ({ languageCode, shortLanguageCode }: L) =>
    !!country && [languageCode, shortLanguageCode].join(' ').toLowerCase().includes(country)
  const likely = [
    offered.find(language => language.languageId === question.current),
    offered.find(isOfCountry),
  ]
  return [...new Set([...likely, ...offered])].filter(language => language !== undefined)
}

/** The preselected language: the current one, or else the first in the list. */
export function firstChoice<L extends LanguageChoice>(question: LanguageQuestion<L>) {
  return (
    question.languages.find(language => language.languageId === question.current) ??
    languageChoices(question)[0]
  )
}
