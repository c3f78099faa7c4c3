import { toMarkup } from '../../shared/learning/card-texts'
import { spokenText } from '../../shared/learning/cards'
import { Card } from '../../shared/records'
import { LanguageId, TopicType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { withArticles } from '../../shared/texts/articles'
import type { Files } from '../files/files'
import { findPicture } from '../files/pictures'
import { cardTypes, type Question } from '../questions/question'
import type { Content } from '../reading/content'
import { cardName } from '../reading/items'
import type { CardLanguages } from '../reading/language'
import { soundFields } from './media'

/** The date of the content. It is part of every record, so it is only changed by hand. */
export const contentDate = Date.UTC(2026, 0, 1)

/** What all cards of a topic have in common. */
interface Context extends Pick<Content, 'idOf'> {
  source: string
  languages: CardLanguages
  files: Files
}

/** The card of a question, followed by those of its parts. */
export function toCards(
  question: Question,
  path: string,
  parentId: Id,
  orderIndex: number,
  context: Context,
): Card[] {
  const { files, idOf, languages, source } = context
  const { text, answers, wrong, explanation = '', picture, type, parts } = question
  const id = idOf(cardName(path))
  const children = parts.flatMap((part, index) =>
    toCards(part, `${path}/${part.key}`, id, index + 1, context),
  )
  const card = Card.create({
    id,
    parentId,
    orderIndex,
    type: type ? cardTypes[type] : question.isPair ? TopicType.cards : 0,
    frontText: toMarkup(text),
    frontImage: picture ? findPicture(files, picture) : '',
    frontSound: question.isHeard ? spokenText : '',
    frontLanguage: languages.front,
    // Passages show the hint of their front after the answer, questions that of their back.
    frontHint: type ? toMarkup(explanation) : '',
    backHint: type ? '' : toMarkup(explanation),
    // The answers of a writing task are the paragraphs of its example.
    backText: type || answers.length === 1 ? toMarkup(answers.join('\n')) : '',
    backTexts: !type && answers.length > 1 ? answers.map(toMarkup) : [],
    backLanguage: languages.back,
    multiChoices: wrong.map(toMarkup),
    gameTypes: [...(question.games ?? [])],
    code: [...(question.variants ?? []), ...formsOf(question, languages.back)].join('\n'),
    hasChild: children.length ? 1 : 0,
    childIds: children.map(child => child.id!),
    lastUpdate: contentDate,
    ...soundFields(source, question, files),
  })
  return [card, ...children]
}

/** For things, answers with an article are accepted too: "an octopus" and "the octopus". */
function formsOf(
  { answers: [answer = ''], isPair, text, type, wrong }: Question,
  language: number,
) {
  const isTyped = !type && (isPair || !wrong.length) && !text.includes('___')
  if (!isTyped || !/^[\p{L} ]+$/u.test(answer)) return []
  const forms =
    language === LanguageId.english ? englishForms(answer) : withArticles(answer, language)
  return forms.length ? [forms.join(' / ')] : []
}

/** Names are written with a capital letter, and have no article. */
const englishForms = (answer: string) =>
  /^[a-z ]+$/.test(answer)
    ? [`${/^[aeiou]/.test(answer) ? 'an' : 'a'} ${answer}`, `the ${answer}`]
    : []
