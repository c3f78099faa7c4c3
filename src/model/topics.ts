import type { Id } from './fields'
import { levelCount, reachedLevels } from './levels'
import { laterThan } from './merge'
import { type Card, type Topic, TopicHistory, TopicProgress } from './records'

/** Kinds of topics that people add to; the kinds of the content are the edition's matter. */
export const TopicType = { own: 4, speaking: 13, writing: 14 } as const

export const isOwn = ({ type }: Topic) => type === TopicType.own

/** Whether it is, or holds, a text of a learner to speak or write about. */
export const isTask = ({ type }: Topic) => type === TopicType.speaking || type === TopicType.writing

/** How many cards a topic shows; none would look broken, so it is 1 at least. */
export const shownCardNum = ({ allCardNum, totalCardNum }: Topic) =>
  allCardNum > 0 ? allCardNum : Math.max(totalCardNum, 1)

/** The cards of a topic, or of all topics inside when it has no children of its own kind. */
export function countCards(topic: Topic): number {
  if (topic.childrentIds.length > 0 || topic.childrentTopics.length === 0) return topic.totalCardNum
  return topic.childrentTopics.reduce((sum, child) => sum + countCards(child), 0)
}

export interface Standing {
  levels: number
  reached: number
  percent: number
}

/** How far the learner is in a topic, or in everything that lies in a folder. */
export function standingIn(topic: Topic): Standing {
  const { totalCardNum, childrentTopics } = topic
  if (totalCardNum > 0 || childrentTopics.length === 0) {
    const percent = Math.min(topic.progress?.progress ?? 0, 100)
    return {
      levels: levelCount(totalCardNum),
      reached: reachedLevels(totalCardNum, percent),
      percent,
    }
  }
  const sum = { levels: 0, reached: 0, percent: 0 }
  let learnt = 0
  for (const child of childrentTopics) {
    const { levels, reached, percent } = standingIn(child)
    sum.levels += levels
    sum.reached += reached
    learnt += percent * countCards(child)
  }
  return { ...sum, percent: Math.floor(learnt / (countCards(topic) || 1)) }
}

export const byPriority = (a: Topic, b: Topic) => a.priority - b.priority

export function setChildTopics(topic: Topic, children: readonly Topic[] = []) {
  topic.childrentTopics = [...children].sort(byPriority)
}

/** Makes cards those of the topic, which they then name as theirs. */
export function setCards(topic: Topic, cards: Card[]) {
  for (const card of cards) {
    card.topicId = topic.id
    card.topicName = topic.name
  }
  topic.cards = cards
  topic.childrentIds = cards.flatMap(({ id }) => (id && Number(id) > 0 ? [id] : []))
  topic.totalCardNum = topic.childrentIds.length
}

const driveLink = /https:\/\/(drive|docs)\.google\.com\/./g
const videoLink = /https:\/\/(www\.youtube\.com|youtu\.be|vimeo\.com)\/./g

export const countDriveLinks = ({ description }: Topic) => countMatches(description, driveLink)
export const countVideoLinks = ({ description }: Topic) => countMatches(description, videoLink)

const countMatches = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0

interface Learner {
  id: string
  name: string
}

/** The learner's progress after one more visit; without `percent` only the visit counts. */
export function afterVisit(
  topic: Topic,
  learner: Learner,
  appId: Id,
  percent?: number,
  now = Date.now(),
) {
  const id = [topic.parentId, topic.id, learner.id].join('_')
  const before = topic.progress ?? TopicProgress.create({ id, topicId: topic.id })
  const next = TopicProgress.copy(before, {
    languageId: 16,
    viewNum: (before.viewNum ?? 0) + 1,
    categoryName: topic.name,
    parentId: topic.parentId,
    userId: learner.id,
    userName: learner.name,
    appId,
    lastUpdate: laterThan(before.lastUpdate, now),
  })
  if (percent === undefined) return next
  next.progress = Math.min(percent, 100)
  next.passed = percent >= 100 ? 1 : 0
  next.lastChildCardNum = countCards(topic)
  return next
}

/** A topic that got new cards is passed no longer. */
export const isPassed = (topic: Topic) =>
  topic.progress?.passed === 1 && countCards(topic) <= topic.progress.lastChildCardNum

export const newTopicHistory = (
  userId: string,
  topicId: Id | undefined,
  score: number,
  now = Date.now(),
) =>
  TopicHistory.create({
    id: [userId, topicId, now].join('_'),
    userId,
    parentId: topicId,
    score,
    lastUpdate: now,
  })
