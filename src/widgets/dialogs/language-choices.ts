import { LanguageId } from '../../model/records/codes'

/** The fields of a language that the picker uses. */
export interface LanguageChoice {
  languageId: number
  languageName: string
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
  /** The ids of the languages that the learner probably speaks. The first one offered is preselected. */
  likely?: readonly number[]
}

const { english } = LanguageId

export function languageChoices<L extends LanguageChoice>(question: LanguageQuestion<L>): L[] {
  const { languages, withoutEnglish, otherCountry } = question
  const offered = languages.filter(language => !withoutEnglish || language.languageId !== english)
  const fallback = languages.find(language => language.languageId === english)
  if (!withoutEnglish && otherCountry && fallback) {
    offered.push({ ...fallback, languageName: otherCountry, image: undefined })
  }
  const current = offered.find(language => language.languageId === question.current)
  return current ? [...new Set([current, ...offered])] : offered
}

/** The preselected language: the current one, or else a likely one. There may be none. */
export function firstChoice<L extends LanguageChoice>(question: LanguageQuestion<L>) {
  return (
    question.languages.find(language => language.languageId === question.current) ??
    languageChoices(question).find(({ languageId }) => question.likely?.includes(languageId))
  )
}
