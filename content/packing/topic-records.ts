import { EditionConfig } from '../../shared/editions/config'
import { toMarkup } from '../../shared/learning/card-texts'
import { spokenText } from '../../shared/learning/cards'
import { scoreTable } from '../../shared/learning/exam-scores'
import { lookOf, type TopicLook, toAvatar } from '../../shared/learning/topic-look'
import { isJudged } from '../../shared/questions/kinds/kinds'
import { Card, CardData, Topic } from '../../shared/records'
import { LanguageId, TopicType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { withArticles } from '../../shared/texts/articles'
import type { Files } from '../files/files'
import { findDrawing, findPicture } from '../files/pictures'
import { withLetters } from '../questions/heard-answers'
import { cardTypes, type Question } from '../questions/question'
import type { Content } from '../reading/content'
import { cardName, topicName } from '../reading/items'
import { english, type Spoken } from '../reading/language'
import type { Node } from '../reading/outline'
import { topicSpeech } from '../reading/speech'
import { archivesOf, soundsOf } from './media'

/** The date of the content. It is part of every record, so it is only changed by hand. */
export const published = Date.UTC(2026, 0, 1)

/** The path of the file with a topic's picture. */
export const topicPicture = (name: string) => `images/topics/${name}`

export interface ContentRecords {
  topics: Topic[]
  lists: CardData[]
  cards: Card[]
}

export function toRecords(content: Content, files: Files): ContentRecords {
  const { appId, appName, nestsContent } = EditionConfig
  const topics = [Topic.create({ id: appId, appId, name: appName, lastUpdate: published })]
  const lists: CardData[] = []
  const cards: Card[] = []
  const tests: Test[] = []
  const speech = topicSpeech(content)

  function addTopic(node: Node, parentId: Id, path: string, position: number, around?: TopicLook) {
    const { name, type, source, children } = node
    const id = content.idOf(topicName(source ?? path))
    const look = lookInside(node, id, files, around)
    const topic = Topic.create({
      id,
      parentId,
      avatar: look && toAvatar(look),
      appId,
      name,
      type,
      // Speaking and writing tasks show their author.
      userName: appName,
      languageId: source ? spokenIn(source, content).front : content.language,
      orderIndex: position,
      priority: position,
      lastUpdate: published,
    })
    topics.push(topic)
    children.forEach((child, index) => {
      addTopic(child, id, `${path}/${child.name}`, index + 1, look)
    })
    if (source) addCards(topic, id, source)
  }

  function addCards(topic: Topic, id: Id, source: string) {
    const questions = withLetters(content.questions.get(source) ?? [])
    const context = { idOf: content.idOf, files, spoken: spokenIn(source, content) }
    const found = questions.map((question, index) => {
      const cards = toCards(question, `${source}/${question.key}`, id, index + 1, context)
      // The cards of a passage's questions follow its own.
      for (const [at, asked] of [question, ...question.parts].entries()) {
        Object.assign(cards[at]!, soundsOf(source, asked, files))
      }
      return cards
    })
    const cardIds = found.map(([card]) => card!.id!)
    const theory = content.theory.get(source)
    topic.contents = theory ? [theory] : []
    topic.description = archivesOf(source, questions, files, speech.get(source))
    topic.totalCardNum = cardIds.length
    const isAsked = found.some(([card, ...childCards]) => isJudged({ ...card!, childCards }))
    if (!isAsked) topic.questionPracticeNum = 0
    // Without nested content, the topic itself is the parent of its cards.
    topic.childrentIds = nestsContent ? [id] : cardIds
    if (!nestsContent) topic.childrentType = childrenAreCards
    if (topic.type === TopicType.tests) tests.push({ topic, questions })
    lists.push(CardData.create({ id, parentId: id, cardIds, lastUpdate: published }))
    cards.push(...found.flat())
  }

  content.tabs.forEach((tab, index) => {
    addTopic(tab, appId, tab.name, index + 1)
  })
  if (scoreTable(appId).size) shareScore(tests)
  return { topics, lists, cards }
}

/** The picture and colour of a topic. What it hasn't itself comes from the folder around it. */
function lookInside({ picture, color }: Node, id: Id, files: Files, around?: TopicLook) {
  const own = picture && findDrawing(files, picture)
  if (!own && !color) return around
  const usual = around ?? lookOf({ avatar: '', id })
  return {
    picture: own ? topicPicture(own.name) : usual.picture,
    color: color ?? usual.color,
  }
}

interface Test {
  topic: Topic
  questions: readonly Question[]
}

const childrenAreCards = 2
/** The maximum number of right answers in each half of the exam's score table. */
const mostCounted = 100

/** Sets how many questions of each test count for the exam score, in proportion to their number. */
function shareScore(tests: readonly Test[]) {
  const partsOf = ({ questions }: Test) =>
    questions.reduce((sum, { parts }) => sum + (parts.length || 1), 0)
  for (const heard of [true, false]) {
    const same = tests.filter(({ questions }) => isListening(questions[0]!) === heard)
    const total = same.reduce((sum, test) => sum + partsOf(test), 0)
    let before = 0
    for (const test of same) {
      const { topic } = test
      const after = before + partsOf(test)
      const upTo = (count: number) => Math.round((count * mostCounted) / total)
      topic.examCardNum = upTo(after) - upTo(before)
      topic.allCardNum = partsOf(test)
      topic.questionPracticeNum = topic.totalCardNum
      before = after
    }
  }
}

const isListening = ({ hearsAnswers, isHeard }: Question) => Boolean(hearsAnswers || isHeard)

/** What all cards of a topic have in common. */
interface Context extends Pick<Content, 'idOf'> {
  files: Files
  spoken: Spoken
}

/** Generated questions are in English. */
const spokenIn = (source: string, { spoken }: Content) => spoken.get(source) ?? english

/** The card of a question, followed by those of its parts. */
function toCards(
  question: Question,
  name: string,
  parentId: Id,
  orderIndex: number,
  context: Context,
): Card[] {
  const { files, idOf, spoken } = context
  const { text, answers, wrong, explanation = '', picture, type, parts } = question
  const id = idOf(cardName(name))
  const children = parts.flatMap((part, index) =>
    toCards(part, `${name}/${part.key}`, id, index + 1, context),
  )
  const card = Card.create({
    id,
    parentId,
    orderIndex,
    type: type ? cardTypes[type] : question.isPair ? TopicType.cards : 0,
    frontText: toMarkup(text),
    frontImage: picture ? findPicture(files, picture) : '',
    frontSound: question.isHeard ? spokenText : '',
    frontLanguage: spoken.front,
    // Passages show the hint of their front after the answer, questions that of their back.
    frontHint: type ? toMarkup(explanation) : '',
    backHint: type ? '' : toMarkup(explanation),
    // The answers of a writing task are the paragraphs of its example.
    backText: type || answers.length === 1 ? toMarkup(answers.join('\n')) : '',
    backTexts: !type && answers.length > 1 ? answers.map(toMarkup) : [],
    backLanguage: spoken.back,
    multiChoices: wrong.map(toMarkup),
    gameTypes: [...(question.games ?? [])],
    code: [...(question.variants ?? []), ...formsOf(question, spoken.back)].join('\n'),
    hasChild: children.length ? 1 : 0,
    childIds: children.map(child => child.id!),
    lastUpdate: published,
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
