import { LanguageId } from '../../model/records/codes'

/** What the picker needs of a language; the rows of the language list have more. */
export interface LanguageChoice {
  languageId: number
  languageName: string
  languageCode: string
  shortLanguageCode: string
  image?: string
}

export interface LanguageQuestion<L extends LanguageChoice = LanguageChoice> {
  languages: L[]
  /** The language that holds now. */
  current?: number
  /** For editions that teach English, which then is no native language to choose. */
  withoutEnglish?: boolean
  /** Ends the list with a row for everybody whose language is missing; it stands for English. */
  otherCountry?: string
  /** Its language stands on top, after the current one. */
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

/** What is chosen before the learner taps: what holds now, or else the first of the list. */
export function firstChoice<L extends LanguageChoice>(question: LanguageQuestion<L>) {
  return (
    question.languages.find(language => language.languageId === question.current) ??
    languageChoices(question)[0]
  )
}
