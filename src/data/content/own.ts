import { AppConstants } from '../../../shared/basics/constants'
import { groupBy } from '../../../shared/basics/group'
import { Topic } from '../../../shared/records'
import { SourceCode, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { among } from '../../storage/store'
import { learner } from '../learner/learner'
import { databases } from '../sync/databases'
import { type ContentSource, loadCardRows, loadTopicRows } from './source'

const { myDataRootId, speakingRootId, writingRootId } = AppConstants

/** The learner's own topics and cards. Each card names its topic, so there is no list to keep in step. */
export const ownContent: ContentSource = {
  code: SourceCode.own,

  topicsBelow: parentIds => load(among('parentId'), parentIds),

  async topics(ids) {
    return [...ownRoots().filter(({ id }) => ids.includes(id!)), ...(await load(among('id'), ids))]
  },

  async lists(parentIds) {
    const rows = await databases().learner.query(
      `SELECT parentId, id FROM Card WHERE ${among('parentId')} ORDER BY orderIndex, lastUpdate`,
      [parentIds],
    )
    const lists = groupBy(rows, ({ parentId }) => String(parentId))
    return [...lists].map(([parentId, cards]) => ({
      parentId,
      cardIds: cards.map(({ id }) => String(id)),
      database: this.code,
    }))
  },

  cards: ids => loadCardRows(databases().learner, SourceCode.own, ids),
}

/** Whether the learner has deleted the topic since it was loaded. */
export const isDeleted = async ({ database, id }: Topic) =>
  database === SourceCode.own && !(await ownContent.topics([id!])).length

async function load(where: string, ids: readonly Id[]) {
  const { learner: database } = databases()
  const topics = await loadTopicRows(
    database,
    SourceCode.own,
    `userId = ? AND ${where} ORDER BY CAST(lastUpdate AS INTEGER) DESC`,
    [learner().owner.userId, ids],
  )
  const lists = await ownContent.lists(topics.map(({ id }) => id!))
  const countOf = new Map(lists.map(({ parentId, cardIds }) => [parentId, cardIds.length]))
  for (const topic of topics) {
    topic.totalCardNum = countOf.get(topic.id!) ?? 0
    topic.childIds = topic.totalCardNum ? [topic.id!] : []
  }
  return topics
}

const ownRoot = (id: Id, type: number, name: string) =>
  Topic.create({ id, type, name, database: SourceCode.own })

/** These topics are stored nowhere; the learner's topics only use their ids as parents. */
const ownRoots = () => [
  ownRoot(myDataRootId, TopicType.own, text('myData')),
  ownRoot(writingRootId, TopicType.writing, text('writingSkill')),
  ownRoot(speakingRootId, TopicType.speaking, text('speakingSkill')),
]

/** The parent of the learner's topics of this type: cards, or texts for speaking or writing. */
export const ownRootOf = (type: number) => ownRoots().find(root => root.type === type)
