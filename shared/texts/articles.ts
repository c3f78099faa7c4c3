import { languages } from './languages'

/** Words that may stand before a word of the vocabulary: articles, "to" and the classifiers of Vietnamese. */
const articles: Readonly<Record<string, string>> = {
  af: "die 'n",
  ca: 'el la els les un una uns unes',
  da: 'en et at',
  de: 'der die das ein eine',
  en: 'a an the to',
  es: 'el la los las un una unos unas',
  fr: 'le la les un une des du',
  hu: 'a az egy',
  it: 'il lo la i gli le un uno una',
  nl: "de het een 't",
  no: 'en ei et å',
  pt: 'o a os as um uma uns umas',
  ro: 'un o niște a',
  sq: 'një',
  'sv-SE': 'en ett att',
  vi: 'con cái chiếc quả trái cây',
}

const codeOf = (languageId?: number) =>
  languages.find(language => language.languageId === languageId)?.shortLanguageCode ?? ''

/** The word with each article of its language. */
export function withArticles(word: string, languageId: number) {
  const code = codeOf(languageId)
  const before = (articles[code]?.split(' ') ?? []).map(article => `${article} `)
  if (['ca', 'fr', 'it'].includes(code)) before.push("l'")
  return before.map(article => article + word)
}

/** In Vietnamese, "bơ" alone is butter, and with the classifier of a fruit an avocado. */
const isAvocado = (text: string) => /^(quả|trái) bơ$/i.test(text.normalize('NFC').trim())

/** The word without an article, for comparison. */
export function withoutArticle(text: string, languageId?: number) {
  if (isAvocado(text)) return text
  const [first = '', ...others] = text
    .trim()
    .replace(/^(l|un)['’](?=\p{L})/iu, '')
    .split(/\s+/)
  const isArticle =
    others.length > 0 && articles[codeOf(languageId)]?.split(' ').includes(first.toLowerCase())
  return isArticle ? others.join(' ') : [first, ...others].join(' ')
}
