import { EditionConfig } from '../../../shared/editions/config'
import { learntPercent } from '../../../shared/learning/learnt'
import {
  byPriority,
  countCards,
  isPassed,
  isReleased,
  learntNow,
  newTopicProgress,
  setChildTopics,
} from '../../../shared/learning/topics'
import { type Topic, TopicProgress } from '../../../shared/records'
import { LanguageId, SourceCode, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { appId } from '../../core/edition'
import { settings } from '../../core/settings'
import { ask } from '../../remote'
import type { CardList } from '../learner/boxes'
import { learner } from '../learner/learner'
import { firstContent } from './first'
import { ownContent } from './own'
import { packagesOf } from './packages'
import { isOfCourse, packedContent, packedIdsIn, packedOfType } from './packed'
import { refreshTopics, saveTopics } from './refresh'
import type { ContentSource } from './source'
import { addVideosToList } from './videos'
import { vocabulary, vocabularyId } from './vocabulary'

const sources: readonly ContentSource[] = [packedContent, ownContent, vocabulary]

export const sourceWith = (code: number) =>
  sources.find(source => source.code === code) ?? packedContent

/**
 * The edition's top-level topics for the learner's language, by priority. Like all functions here, it
 * adds the learner's `progress`; `OnUpdateTopicsEvent` is fired when the service has newer topics.
 */
export async function loadRootTopics(): Promise<Topic[]> {
  const edition = appId()
  if (Number(edition) <= 0 || edition === vocabularyId) return []
  const roots = await packedContent.topicsBelow([edition])
  if (packagesOf(roots).length) await addChildren(roots)
  await addProgress(roots)
  refreshTopics(edition)
  const shown = EditionConfig.separatesLanguages
    ? forLanguage(roots, settings().nativeLangId)
    : roots
  return shown.sort(byPriority)
}

/**
 * The topics inside a topic, by priority. The `childTopics` of each contain all descendants, not
 * only the direct children. A topic with a `totalCardNum` has cards to practise; one without is a
 * folder.
 */
export async function loadChildTopics(parent: Topic): Promise<Topic[]> {
  const source = sourceWith(parent.database)
  const children = await source.topicsBelow([parent.id!])
  await addChildren(children, new Set([parent.id]))
  // Nobody waits for them: the topics are here.
  void addVideosToList(children)
  await addProgress(children)
  if (source === packedContent) refreshTopics(parent.id!)
  return children.sort(byPriority)
}

/**
 * Loads topics by id, in this order and with all that is inside them. Topics that aren't on the device
 * are left out.
 */
export async function loadTopics(ids: readonly Id[]): Promise<Topic[]> {
  const found = new Map<Id, Topic>()
  for (const source of sources) {
    const missing = ids.filter(id => !found.has(id))
    if (!missing.length) break
    for (const topic of await source.topics(missing)) found.set(topic.id!, topic)
  }
  const topics = [...new Set(ids)].flatMap(id => found.get(id) ?? [])
  await addChildren(topics)
  void addVideosToList(topics)
  await addProgress(topics)
  return topics
}

/** The topics of a course, in its order. Those that aren't on the device are fetched from the service. */
export async function loadCourseTopics(ids: readonly Id[]): Promise<Topic[]> {
  const known = new Set((await loadTopics(ids)).map(({ id }) => id))
  const missing = ids.filter(id => !known.has(id))
  if (missing.length) {
    try {
      await saveTopics((await ask('getTopicByIds', { ids: missing })).result)
    } catch (error) {
      if (!known.size) throw error
      console.warn('Some topics are missing:', error)
    }
  }
  const topics = (await loadTopics(ids)).filter(isOfCourse)
  return topics.sort((a, b) => a.orderIndex - b.orderIndex)
}

/** The topics to practise in a lesson, in its order. */
export async function loadLessonTopics({ id, childIds }: Topic): Promise<Topic[]> {
  const ids = childIds.length ? childIds : await packedIdsIn(id!)
  return (await loadTopics(ids)).filter(isOfCourse)
}

/** The categories of courses, the latest first. The content stores them with the type of own topics. */
export async function loadCourseCategories(): Promise<Topic[]> {
  const categories = await packedOfType(TopicType.own)
  return categories.sort((a, b) => (b.lastUpdate ?? 0) - (a.lastUpdate ?? 0))
}

/** The parent ids under which the topic's cards and the learner's boxes are stored. */
export function cardParentIds(topic: Topic): Id[] {
  const isWhole = topic.database === SourceCode.content && topic.totalCardNum > 0
  if (!EditionConfig.nestsContent && isWhole) return [topic.id!]
  if (topic.childIds.length) return topic.childIds
  // Topics by learners don't list their cards. One that was just created may have got its first card
  // since it was loaded.
  const hasCards = topic.database === SourceCode.own || topic.totalCardNum > 0
  if (hasCards && !topic.childTopics.length) return [topic.id!]
  return topic.childTopics.filter(isReleased).flatMap(cardParentIds)
}

/** Runs one query per level. `seen` stops at cycles in damaged data. */
async function addChildren(topics: readonly Topic[], seen = new Set<Id | undefined>()) {
  for (const { id } of topics) seen.add(id)
  const folders = topics.filter(topic => topic.totalCardNum === 0 && !topic.childTopics.length)
  const found = await Promise.all(
    sources.map(({ code, topicsBelow }) => {
      const parents = folders.filter(({ database }) => database === code)
      return parents.length ? topicsBelow(parents.map(({ id }) => id!)) : []
    }),
  )
  const children = found.flat().filter(({ id }) => !seen.has(id))
  if (!children.length) return
  for (const folder of folders) {
    setChildTopics(
      folder,
      children.filter(({ parentId }) => parentId === folder.id),
    )
  }
  await addChildren(children, seen)
}

/** The ids of the topics' cards, grouped by parent. The learner's boxes are built from these. */
export async function loadCardLists(topics: readonly Topic[]): Promise<CardList[]> {
  const parents = new Map<number, Set<Id>>()
  for (const topic of topics) {
    const ids = parents.get(topic.database) ?? new Set()
    parents.set(topic.database, ids)
    for (const id of cardParentIds(topic)) ids.add(id)
  }
  const lists = [...parents].map(([database, ids]) => sourceWith(database).lists([...ids]))
  return (await Promise.all(lists)).flat()
}

/**
 * Adds the learner's progress. Its percentage follows from their answers to the cards that the topic has now. What
 * is stored of it counts only as long as the answers or the cards aren't on this device.
 */
export async function addProgress(topics: readonly Topic[]) {
  const all = withDescendants(topics)
  const [stored, percents] = await Promise.all([
    learner().topics.ofTopics(all.map(({ id }) => id!)),
    learntPercents(all.filter(({ totalCardNum }) => totalCardNum > 0)),
  ])
  for (const topic of all) {
    const known = stored.get(topic.id!)
    const percent = percents.get(topic.id!)
    topic.progress = percent === undefined ? known : withPercent(topic, known, percent)
    if (topic.progress && !isPassed(topic)) topic.progress.passed = 0
  }
}

/** How much of each topic is learnt, by its id. Those of which it isn't known are missing. */
async function learntPercents(topics: readonly Topic[]): Promise<Map<Id, number>> {
  const { boxes, owner, progress } = learner()
  const isHere = !firstContent.isUsed() && (!owner.hasAccount || (await progress.isKnown()))
  if (!isHere || !topics.length) return new Map()
  // The vocabulary may not be on the device yet.
  const lists = await loadCardLists(topics).catch((error): CardList[] => {
    console.warn(error)
    return []
  })
  const [ignored, learnt] = await Promise.all([
    boxes.ignored(),
    progress.learnt(lists.flatMap(({ cardIds }) => cardIds)),
  ])
  const listOf = new Map(lists.map(({ parentId, cardIds }) => [parentId, cardIds]))
  return new Map(
    topics.flatMap(topic => {
      const own = cardParentIds(topic).flatMap(id => (listOf.has(id) ? [listOf.get(id)!] : []))
      if (!own.length) return []
      return [[topic.id!, learntPercent(countCards(topic), own.flat(), ignored, learnt)]]
    }),
  )
}

/** Topics that the learner has never practised have no progress. */
function withPercent(topic: Topic, known: TopicProgress | undefined, percent: number) {
  if (!known && !percent) return undefined
  const { userId } = learner().owner
  const before = known ?? newTopicProgress(topic, userId)
  return TopicProgress.copy(before, learntNow(topic, percent))
}

const withDescendants = (topics: readonly Topic[]): Topic[] =>
  topics.flatMap(topic => [topic, ...withDescendants(topic.childTopics)])

/** For these types, an edition may have one root per language; the learner sees only one of them. */
const typesByLanguage = [TopicType.cards, TopicType.grammar]

export function forLanguage(roots: readonly Topic[], languageId: number): Topic[] {
  const hidden = typesByLanguage.flatMap(type => {
    const variants = roots.filter(root => root.type === type)
    if (variants.length < 2) return []
    const shown = [languageId, LanguageId.english, 0]
      .map(wanted => variants.findLast(root => root.languageId === wanted))
      .find(Boolean)
    return variants.filter(root => root !== shown)
  })
  return roots.filter(root => !hidden.includes(root))
}
