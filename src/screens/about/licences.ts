import { type Language, language } from '../../../shared/texts/index'

/** The sources of questions and words, with their licences. */
const collections = [
  ['world-countries', 'Mohammed Le Doze', 'ODbL 1.0'],
  ['Unicode CLDR', 'Unicode, Inc.', 'Unicode License v3'],
  ['Twemoji', 'Twitter, Inc and other contributors', 'CC-BY 4.0'],
]

const introductions: Readonly<Record<Language, string>> = {
  en: 'The questions, words and pictures use these collections:',
  fr: 'Les questions, les mots et les images utilisent ces collections :',
  vi: 'Các câu hỏi, từ vựng và hình ảnh sử dụng những bộ dữ liệu sau:',
}

/** The sources and licences of the content, as HTML for the About screen. */
export function contentLicences() {
  const items = collections.map(
    ([name, owner, licence]) => `<b>${name}</b>, © ${owner}, ${licence}`,
  )
  return `<p>${introductions[language()]}</p><ul>${items.map(item => `<li>${item}</li>`).join('')}</ul>`
}
