import { LanguageId } from '../../../shared/records/codes'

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
  /** The ids of the languages that the learner probably speaks. The first of them that is offered is preselected. */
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

/** The preselected language: the current one, or else the likeliest. There may be none. */
export function firstChoice<L extends LanguageChoice>(question: LanguageQuestion<L>) {
  const { languages, current, likely = [] } = question
  const offered = languageChoices(question)
  return (
    languages.find(({ languageId }) => languageId === current) ??
    likely.flatMap(id => offered.find(({ languageId }) => languageId === id) ?? [])[0]
  )
}
