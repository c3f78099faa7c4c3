import { laterThan } from '../basics/merge'
import { EditionConfig } from '../editions/config'
import { type Topic, TopicHistory, TopicProgress } from '../records'
import { ChildType, LanguageId, TopicStatus, TopicType } from '../records/codes'
import type { Id } from '../records/fields'
import { levelCount, reachedLevels } from './levels'
import { mostAheadMs } from './review'

export const isOwn = ({ type }: Topic) => type === TopicType.own

/** Whether the topic is, or contains, a speaking or writing task. */
export const isTask = ({ type }: Topic) => type === TopicType.speaking || type === TopicType.writing

/** Whether a learner made it, who may offer it to all others. */
const isMade = (topic: Topic) => isOwn(topic) || isTask(topic)

export const isWaiting = (topic: Topic) => isMade(topic) && topic.status === TopicStatus.waiting

/** Of the texts, earlier versions mark only accepted ones: these have moved to their notebook. */
export const isRejected = (topic: Topic) =>
  isMade(topic) &&
  !isWaiting(topic) &&
  (topic.status === TopicStatus.rejected || (isTask(topic) && Number(topic.importedId) > 0))

/** Whether the topic can be opened yet. Until then it is only listed. */
export const isReleased = (topic: Topic) =>
  (topic.status !== TopicStatus.waiting || isOwn(topic)) && topic.startTime <= Date.now()

/** Whether the topic has a text or video instead of cards. */
export const isLesson = (topic: Topic) =>
  !isTask(topic) &&
  topic.totalCardNum === 0 &&
  Boolean(topic.description.trim() || topic.videoScenario)

/** The number of cards in a topic or in all topics of a folder. */
export function countCards(topic: Topic): number {
  if (topic.childIds.length > 0 || topic.childTopics.length === 0) return topic.totalCardNum
  return topic.childTopics.reduce((sum, child) => sum + countCards(child), 0)
}

export interface Standing {
  levels: number
  reached: number
  percent: number
}

/** Whether the cards can be practised; some can only be read. */
export const hasPractice = ({ questionPracticeNum, totalCardNum }: Topic) =>
  totalCardNum > 0 && questionPracticeNum > 0

/** Whether learners rate it, such as a text by one of them. */
export const isRated = ({ childTopics, childType }: Topic) =>
  childTopics.length === 0 && childType !== ChildType.topics

/** Whether answers in the topic count for the learner's levels. */
export const hasLevels = (topic: Topic) => hasPractice(topic) && !isTask(topic)

/** All topics with levels: the topic itself, or those in a folder. */
function practised(topic: Topic): Topic[] {
  if (hasLevels(topic)) return [topic]
  return topic.totalCardNum > 0 ? [] : topic.childTopics.filter(isReleased).flatMap(practised)
}

/** The learner's progress in a topic or folder. */
export function standingIn(topic: Topic): Standing {
  const sum = { levels: 0, reached: 0 }
  let cards = 0
  let learnt = 0
  for (const { totalCardNum, progress } of practised(topic)) {
    const percent = Math.min(progress?.progress ?? 0, 100)
    sum.levels += levelCount(totalCardNum)
    sum.reached += reachedLevels(totalCardNum, percent)
    cards += totalCardNum
    learnt += percent * totalCardNum
  }
  return { ...sum, percent: Math.floor(learnt / (cards || 1)) }
}

const placeOf = ({ orderIndex, priority }: Topic) =>
  EditionConfig.nestsContent ? priority : orderIndex

export const byPriority = (a: Topic, b: Topic) => placeOf(a) - placeOf(b)

export function setChildTopics(topic: Topic, children: readonly Topic[] = []) {
  topic.childTopics = [...children].sort(byPriority)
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

export const newTopicProgress = ({ id, parentId }: Topic, userId: string) =>
  TopicProgress.create({ id: [parentId, id, userId].join('_'), topicId: id })

/** What the progress in a topic says when this percentage of its present cards is learnt. */
export const learntNow = (topic: Topic, percent: number) => ({
  progress: Math.min(percent, 100),
  passed: percent >= 100 ? 1 : 0,
  lastChildCardNum: countCards(topic),
})

/** The progress after another visit. Without `percent`, only the number of visits changes. */
export function afterVisit(
  topic: Topic,
  learner: Learner,
  appId: Id,
  percent?: number,
  now = Date.now(),
) {
  const before = topic.progress ?? newTopicProgress(topic, learner.id)
  const next = TopicProgress.copy(before, {
    languageId: LanguageId.english,
    viewNum: (before.viewNum ?? 0) + 1,
    categoryName: topic.name,
    parentId: topic.parentId,
    userId: learner.id,
    userName: learner.name,
    appId,
    lastUpdate: laterThan(before.lastUpdate, now),
  })
  return percent === undefined ? next : TopicProgress.copy(next, learntNow(topic, percent))
}

/** A passed topic is no longer passed when new cards are added. */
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

/**
 * When a game ended by the clock of its device, as its answers tell their times. The service lets no `lastUpdate` be later
 * than its own time, but keeps the id. Answers that are more than a day ahead get the service's time, too.
 */
export function endOfGame({ id = '', lastUpdate = 0 }: Pick<TopicHistory, 'id' | 'lastUpdate'>) {
  const end = Number(id.split('_').at(-1))
  return end > lastUpdate && end <= lastUpdate + mostAheadMs ? end : lastUpdate
}
