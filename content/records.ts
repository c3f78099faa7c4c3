import { createHash } from 'node:crypto'
import { isJudged } from '../src/games/kinds'
import { EditionConfig } from '../src/model/edition'
import { toMarkup } from '../src/model/learning/card-texts'
import { Card, CardData, Topic } from '../src/model/records'
import { LanguageId, TopicType } from '../src/model/records/codes'
import type { Id } from '../src/model/records/fields'
import type { Content } from './content'
import type { Files } from './files'
import { archivesOf, soundPath } from './media'
import type { Node } from './outline'
import { findPicture } from './pictures'
import { cardTypes, type Question } from './question'

const { english } = LanguageId
const vocabularyId: Id = '16'

/** When this content came out. It is part of every record, so it only changes by hand. */
export const published = Date.UTC(2026, 0, 1)

/**
 * An id that depends on the name alone, so that learners keep their progress when content grows.
 * It lies above every time in milliseconds, which is how the app tells cards made on a device.
 */
export function idOf(name: string): Id {
  const bits = createHash('sha256').update(name).digest().readBigUInt64BE()
  return String((bits & (2n ** 52n - 1n)) | (2n ** 52n))
}

export interface ContentRecords {
  topics: Topic[]
  lists: CardData[]
  cards: Card[]
}

export function toRecords(content: Content, files: Files): ContentRecords {
  const { appId, appName } = EditionConfig
  const topics = [Topic.create({ id: appId, appId, name: appName, lastUpdate: published })]
  const lists: CardData[] = []
  const cards: Card[] = []

  function addTopic(node: Node, parentId: Id, path: string, position: number) {
    const { name, type, source, children } = node
    const isVocabulary = type === TopicType.vocabulary
    const id = isVocabulary ? vocabularyId : idOf(`topic/${source ?? path}`)
    const topic = Topic.create({
      id,
      parentId,
      appId,
      name,
      type,
      // Speaking and writing tasks say who wrote them.
      userName: appName,
      languageId: english,
      orderIndex: position,
      priority: position,
      lastUpdate: published,
    })
    topics.push(topic)
    children.forEach((child, index) => {
      addTopic(child, id, `${path}/${child.name}`, index + 1)
    })
    if (source) addCards(topic, id, source)
  }

  function addCards(topic: Topic, id: Id, source: string) {
    const questions = content.questions.get(source) ?? []
    const found = questions.map((question, index) => {
      const cards = toCards(question, `${source}/${question.key}`, id, index + 1, files)
      if (question.notes) cards[0]!.frontSound = soundPath(source, question.notes)
      return cards
    })
    const cardIds = found.map(([card]) => card!.id!)
    const theory = content.theory.get(source)
    topic.contents = theory ? [theory] : []
    topic.description = archivesOf(source, questions)
    topic.totalCardNum = cardIds.length
    const isAsked = found.some(([card, ...childCards]) => isJudged({ ...card!, childCards }))
    if (!isAsked) topic.questionPracticeNum = 0
    // The topic is itself the parent of its cards.
    topic.childrentIds = [id]
    lists.push(CardData.create({ id, parentId: id, cardIds, lastUpdate: published }))
    cards.push(...found.flat())
  }

  content.tabs.forEach((tab, index) => {
    addTopic(tab, appId, tab.name, index + 1)
  })
  return { topics, lists, cards }
}

/** The card of a question, followed by those of the questions about it. */
function toCards(
  question: Question,
  name: string,
  parentId: Id,
  orderIndex: number,
  files: Files,
): Card[] {
  const { text, answers, wrong, explanation = '', picture, type, parts } = question
  const id = idOf(`card/${name}`)
  const children = parts.flatMap((part, index) =>
    toCards(part, `${name}/${part.key}`, id, index + 1, files),
  )
  const card = Card.create({
    id,
    parentId,
    orderIndex,
    type: type ? cardTypes[type] : question.isPair ? TopicType.cards : 0,
    frontText: toMarkup(text),
    frontImage: picture ? findPicture(files, picture) : '',
    frontLanguage: english,
    // A passage shows the hint of its front when it has been answered, a question that of its back.
    frontHint: type ? toMarkup(explanation) : '',
    backHint: type ? '' : toMarkup(explanation),
    // The answers of a writing task are the paragraphs of its model answer.
    backText: type || answers.length === 1 ? toMarkup(answers.join('\n')) : '',
    backTexts: !type && answers.length > 1 ? answers.map(toMarkup) : [],
    backLanguage: english,
    multiChoices: wrong.map(toMarkup),
    gameTypes: [...(question.games ?? [])],
    code: question.variants?.join('\n') ?? '',
    hasChild: children.length ? 1 : 0,
    childIds: children.map(child => child.id!),
    lastUpdate: published,
  })
  return [card, ...children]
}
