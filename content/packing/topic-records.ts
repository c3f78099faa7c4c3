/*
 * Flattens the outline of the content into lists of topics, card lists and cards. The walk goes
 * depth first and adds each topic before its children, so everything inside a tab stands between
 * that tab and the next one; toFirstContent cuts the list by this order. Nodes with a source file
 * also get cards, and only then are the counts and archives of their topic filled in. Pictures and
 * colours pass down from folder to child.
 */
import { EditionConfig } from '../../shared/editions/config'
import { hasExamScore } from '../../shared/learning/exam-scores'
import { lookOf, type TopicLook, toAvatar } from '../../shared/learning/topic-look'
import { isJudged } from '../../shared/questions/parts/playable'
import { type Card, CardData, Topic } from '../../shared/records'
import { ChildType, TopicType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import type { Files } from '../files/files'
import { findDrawing } from '../files/pictures'
import { withLetters } from '../questions/heard-answers'
import type { Content } from '../reading/content'
import { topicName } from '../reading/items'
import type { OutlineNode } from '../reading/outline'
import { topicSpeech } from '../reading/speech'
import { contentDate, toCards } from './card-records'
import { archivesOf, describeArchives } from './media'

/** The path of the file with a topic's picture. */
export const picturePath = (name: string) => `images/topics/${name}`

/**
 * The root comes first in the topics. Only topics with a source have an entry in the lists, which
 * shares the topic's id.
 */
export interface ContentRecords {
  topics: Topic[]
  lists: CardData[]
  cards: Card[]
}

/** The records of all tabs, folders and topics, with their cards. */
export function toRecords(content: Content, files: Files): ContentRecords {
  const { appId, appName, nestsContent } = EditionConfig
  const topics = [Topic.create({ id: appId, appId, name: appName, lastUpdate: contentDate })]
  const lists: CardData[] = []
  const cards: Card[] = []
  const speech = topicSpeech(content)

  function addTopic(
    node: OutlineNode,
    parentId: Id,
    path: string,
    position: number,
    around?: TopicLook,
  ) {
    const { name, type, source, children } = node
    // A topic gets its id by its source file, a folder by the names on the way to it, such as
    // "Tab/Folder".
    const id = content.idOf(topicName(source ?? path))
    // Stays undefined as long as neither the node nor a folder around it sets a picture or colour.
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
      languageId: source ? content.topics.get(source)!.languages.front : content.language,
      orderIndex: position,
      priority: position,
      lastUpdate: contentDate,
    })
    topics.push(topic)
    children.forEach((child, index) => {
      addTopic(child, id, `${path}/${child.name}`, index + 1, look)
    })
    // Changes the topic that is already in the list, so it must be the same object and not a copy.
    if (source) addCards(topic, id, source)
  }

  function addCards(topic: Topic, id: Id, source: string) {
    const { languages, theory, ...written } = content.topics.get(source)!
    // Needs all questions of the topic at once, since the places of the right answers are chosen
    // together. Cards and archives below both use the result.
    const questions = withLetters(written.questions)
    const context = { idOf: content.idOf, files, languages, source }
    // Each question has a card, which those of its parts follow.
    const found = questions.map((question, index) =>
      toCards(question, `${source}/${question.key}`, id, index + 1, context),
    )
    // Only the question's own card is listed. A passage with three parts counts as 1 in
    // totalCardNum, but as 3 in examCardNum, and the cards of its parts are still added to the
    // cards below.
    const cardIds = found.map(([card]) => card!.id!)
    const archives = archivesOf(source, questions, files, speech.get(source))
    topic.contents = theory ? [theory] : []
    topic.description = describeArchives(archives)
    topic.totalCardNum = cardIds.length
    const isAsked = found.some(([card, ...childCards]) => isJudged({ ...card!, childCards }))
    if (!isAsked) topic.questionPracticeNum = 0
    // Without nested content, the topic itself is the parent of its cards.
    topic.childIds = nestsContent ? [id] : cardIds
    if (!nestsContent) topic.childType = ChildType.cards
    // Has to follow the reset to 0 above, because it sets questionPracticeNum again for exam
    // topics.
    if (topic.type === TopicType.tests && hasExamScore(appId)) {
      // The exam counts the questions of a passage one by one.
      topic.examCardNum = questions.reduce((sum, { parts }) => sum + (parts.length || 1), 0)
      topic.allCardNum = topic.examCardNum
      topic.questionPracticeNum = topic.totalCardNum
    }
    lists.push(CardData.create({ id, parentId: id, cardIds, lastUpdate: contentDate }))
    cards.push(...found.flat())
  }

  content.tabs.forEach((tab, index) => {
    addTopic(tab, appId, tab.name, index + 1)
  })
  return { topics, lists, cards }
}

/** The picture and colour of a topic. What it hasn't itself comes from the folder around it. */
function lookInside({ picture, color }: OutlineNode, id: Id, files: Files, around?: TopicLook) {
  const own = picture && findDrawing(files, picture)
  if (!own && !color) return around
  // Here the node has at least one of the two itself, and this fills in the other: from the
  // folder, or else from the look that belongs to the id.
  const usual = around ?? lookOf({ avatar: '', id })
  return {
    picture: own ? picturePath(own.name) : usual.picture,
    color: color ?? usual.color,
  }
}
