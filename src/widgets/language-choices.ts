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
  /** The language of the learner's country comes first. */
  country?: string
}

const english = 16

export function languageChoices<L extends LanguageChoice>(question: LanguageQuestion<L>): L[] {
  const { languages, withoutEnglish, otherCountry } = question
  const offered = languages.filter(language => !withoutEnglish || language.languageId !== english)
  const fallback = languages.find(language => language.languageId === english)
  if (!withoutEnglish && otherCountry && fallback) {
    offered.push({ ...fallback, languageName: otherCountry, image: undefined })
  }
  const country = question.country?.trim().toLowerCase()
  const match = country
    ? offered.findIndex(language =>
        [language.languageCode, language.shortLanguageCode].some(code =>
          code.toLowerCase().includes(country),
        ),
      )
    : -1
  if (match > 0) offered.unshift(...offered.splice(match, 1))
  return offered
}

/** What is chosen before the learner taps: what holds now, or else the first of the list. */
export function firstChoice<L extends LanguageChoice>(question: LanguageQuestion<L>) {
  return (
    question.languages.find(language => language.languageId === question.current) ??
    languageChoices(question)[0]
  )
}
