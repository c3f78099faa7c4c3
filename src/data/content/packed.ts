import { groupBy } from '../../../shared/basics/group'
import { EditionConfig } from '../../../shared/editions/config'
import { setChildTopics } from '../../../shared/learning/topics'
import { isAdmin } from '../../../shared/people/users'
import { CardData, type Topic } from '../../../shared/records'
import { SourceCode, TopicStatus, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { type MessageKey, text } from '../../../shared/texts'
import { currentUser } from '../../core/session'
import { type Argument, among } from '../../storage/store'
import { databases } from '../sync/databases'
import { firstContent } from './first'
import { type ContentSource, loadCardRows, loadTopicRows } from './source'

const { deleted, draft, forAdministrators, inCourses, published } = TopicStatus

/** The edition's content, which is delivered with the app. */
export const packedContent: ContentSource = {
  code: SourceCode.content,

  async topicsBelow(parentIds) {
    const early = firstContent.topicsBelow(parentIds)
    if (early) return open(early)
    const inside = groupBy(open(await load(lieInside, parentIds)), ({ parentId }) => parentId)
    for (const topic of [...inside.values()].flat()) {
      const children = inside.get(topic.id) ?? []
      // Damaged data may contain a cycle.
      setChildTopics(
        topic,
        children.filter(({ id }) => !parentIds.includes(id!)),
      )
    }
    return parentIds.flatMap(id => inside.get(id) ?? [])
  },

  async topics(ids) {
    const topics = firstContent.topics(ids) ?? (await load(among('id'), ids))
    return open(topics, isInCourses)
  },

  async lists(parentIds) {
    const early = firstContent.lists(parentIds)
    if (early) return early
    const lists = await databases().content.store(CardData).load(among('id'), [parentIds])
    return lists.map(({ id, cardIds }) => ({ parentId: id!, cardIds, database: this.code }))
  },

  cards: async ids =>
    firstContent.cards(ids) ?? loadCardRows(databases().content, SourceCode.content, ids),
}

/** Loads all levels in one query, since the home screen waits for it. */
const lieInside = `parentId IN (
  WITH RECURSIVE inside(id) AS (
    SELECT value FROM json_each(?)
    UNION SELECT Topic.id FROM Topic JOIN inside ON Topic.parentId = inside.id
  ) SELECT id FROM inside)`

/** The ids of what lies directly in a lesson, in its order. */
export const packedIdsIn = async (lessonId: Id) =>
  (await load('parentId = ? ORDER BY orderIndex', lessonId)).map(({ id }) => id!)

/** All topics with questions of the exam. */
export const packedTests = async () => open(await load('examCardNum > ?', 0))

export const packedOfType = async (type: number) => open(await load('type = ?', type))

/**
 * Of these cards, those that the device lacks. Newer content has removed most of them. As long as the content isn't
 * here, none is missing.
 */
export async function missingPacked(ids: readonly Id[]): Promise<Set<Id>> {
  if (firstContent.isUsed()) return new Set()
  const { values } = await databases().content.read(
    'SELECT value FROM json_each(?) WHERE value NOT IN (SELECT id FROM Card)',
    [ids],
  )
  return new Set(values.map(String))
}

const load = (where: string, value: Argument) =>
  loadTopicRows(databases().content, SourceCode.content, where, [value])

/** Leaves out what learners don't see, except what is asked for by its id in a course. */
const open = (topics: readonly Topic[], isShownToo = (_topic: Topic) => false) =>
  topics
    .filter(topic => isListed(topic) || isShownToo(topic))
    .map(translateTab)
    .map(asVocabulary)

/** Some editions also list topics that are still being prepared. A tap on them says so. */
function isListed({ status }: Topic) {
  if (EditionConfig.listsComingTopics) return status !== deleted && status !== draft
  return status === published || (status === forAdministrators && isAdmin(currentUser()))
}

const isInCourses = ({ status }: Topic) => status === inCourses

/** Whether a course lists this lesson, or a lesson this topic. */
export const isOfCourse = (topic: Topic) => topic.status === published || isInCourses(topic)

/** The tabs with these names are translated. All other names belong to the content. */
const tabNames: Readonly<Record<string, MessageKey>> = {
  Practice: 'practiceTab',
  Cards: 'cardsTab',
  English: 'englishTab',
  Listening: 'listeningSkill',
  Reading: 'readingSkill',
  Words: 'wordsLabel',
}

function translateTab(topic: Topic) {
  const key = topic.parentId === topic.appId ? tabNames[topic.name] : undefined
  return key ? { ...topic, name: text(key) } : topic
}

/** The content only says where the vocabulary belongs in the tree. The words have their own database. */
function asVocabulary(topic: Topic) {
  if (topic.type !== TopicType.vocabulary) return topic
  return { ...topic, name: text('vocabulary'), database: SourceCode.vocabulary }
}
