import { SetSource, TopicStatus } from '../src/model/codes'
import type { Id } from '../src/model/fields'
import { groupBy } from '../src/model/group'
import { Card, CardData, Topic } from '../src/model/records'
import { isOwn } from '../src/model/topics'
import type { Caller } from './caller'
import { copySet } from './copy-set'
import { type Desk, once, reads, writes } from './methods'
import { Refused } from './refused'
import { among, type Condition, mapOf, type Rows } from './rows'

const { waiting } = TopicStatus

/** Learners make topics and cards of their own; an administrator can publish them among the content. */
const isPublished = 'id IN (SELECT topicId FROM Published)'
const isPublishedCard = `EXISTS (
  SELECT 1 FROM Published JOIN Topic ON Topic.id = topicId
  WHERE topicId = Card.parentId AND Topic.userId = Card.userId
)`

/** The edition's content, and what learners add to it. */
export function topics({ store, tables, rows, content, words }: Desk) {
  const { cardLists, cards, topics } = tables

  /** What the caller may see of a condition's rows, from the content and from learners. */
  async function find<T extends object>(
    caller: Caller,
    made: Rows<T>,
    published: string,
    since: number | undefined,
    [condition, ...values]: Condition,
  ) {
    const time = since ?? -1
    const fromContent = content.select(
      made.type,
      `CAST(lastUpdate AS INTEGER) > ? AND ${condition}`,
      time,
      ...values,
    )
    const fromLearners = await made.select(
      `mark > ? AND (userId = ? OR ? = 1 OR ${published}) AND ${condition}`,
      time,
      caller.account?.id,
      Number(caller.isAdmin),
      ...values,
    )
    return [...fromContent, ...fromLearners]
  }

  const findTopics = async (caller: Caller, since: number | undefined, condition: Condition) =>
    withLists(await find(caller, topics, isPublished, since, condition))

  const findCards = (caller: Caller, since: number | undefined, condition: Condition) =>
    find(caller, cards, isPublishedCard, since, condition)

  /** The device has no other way to learn which cards a learner's topic holds. */
  async function withLists(found: Topic[]) {
    const ids = found.map(topic => topic.id)
    const known = await cardLists.select(...among('id', ids))
    const lists = new Map(known.map(list => [list.id, list]))
    for (const topic of found) {
      const list = lists.get(topic.id)
      if (list?.id) topic.cardDatas = new Map([[list.id, list]])
    }
    return found
  }

  async function cardsOf(caller: Caller, parentId: Id | undefined, since?: number, limit = -1) {
    const found = await findCards(caller, since, ['parentId = ?', parentId])
    return limit > 0 ? found.slice(0, limit) : found
  }

  /**
   * Answers whose topic it is, and the mark of the change to come, if the caller may change the topic.
   * Published topics are the edition's; all others belong to who made them.
   */
  async function beginChange(caller: Caller, topicId: Id | undefined) {
    const own = caller.signedIn().id
    const sql = 'SELECT userId FROM Topic WHERE id = ?'
    const userId = (await store.first<{ userId: string }>(sql, topicId))?.userId ?? own
    // What everybody reads changes step by step, so that nobody misses one of two changes.
    if (caller.isAdmin) await store.nextMark('administrators')
    const mark = await store.nextMark(userId)
    const published = await store.first('SELECT 1 FROM Published WHERE topicId = ?', topicId)
    if (!caller.isAdmin && (userId !== own || published)) {
      throw new Refused('notAllowed', 'This topic belongs to somebody else')
    }
    return { userId, mark }
  }

  const save = {
    async topics(caller: Caller, records: readonly Topic[]) {
      for (const record of records) {
        const { mark } = await beginChange(caller, record.id)
        await topics.save([await ownedBy(caller, 'Topic', record)], mark)
      }
    },
    async cards(caller: Caller, records: readonly Card[]) {
      for (const record of records) {
        const sql = 'SELECT parentId FROM Card WHERE id = ?'
        const before = await store.first<{ parentId?: Id }>(sql, record.id)
        await beginChange(caller, before?.parentId ?? undefined)
        const { mark } = await beginChange(caller, record.parentId)
        await cards.save([await ownedBy(caller, 'Card', record)], mark)
      }
    },
    async lists(caller: Caller, records: readonly CardData[]) {
      for (const record of records) {
        const { mark } = await beginChange(caller, record.id)
        if (!(await store.first('SELECT 1 FROM Topic WHERE id = ?', record.id))) {
          throw new Refused('impossible', 'These cards belong to no topic')
        }
        await cardLists.save([record], mark)
      }
    },
  }
  rows.offer(Topic, save.topics)
  rows.offer(Card, save.cards)
  rows.offer(CardData, save.lists)

  /** The record with its owner, whom an administrator's changes leave. Ids are only given here. */
  async function ownedBy<T extends Topic | Card>(
    caller: Caller,
    table: 'Topic' | 'Card',
    record: T,
  ): Promise<T> {
    const sql = `SELECT userId FROM ${table} WHERE id = ?`
    const known = await store.first<{ userId: string }>(sql, record.id)
    if (!known) throw new Refused('impossible', 'A topic or card has to be added first')
    if (known.userId !== caller.signedIn().id && !caller.isAdmin) {
      throw new Refused('notAllowed', 'This belongs to somebody else')
    }
    return { ...record, userId: known.userId }
  }

  /** As it was saved, with its cards and their list. */
  async function stored(caller: Caller, id: Id) {
    const [topic] = await findTopics(caller, undefined, ['id = ?', id])
    if (topic) topic.cards = await cardsOf(caller, id)
    return topic
  }

  async function addTopic(caller: Caller, topic: Topic) {
    const id = await store.newId()
    const { userId, mark } = await beginChange(caller, id)
    await topics.save([{ ...topic, id, userId, lastUpdate: undefined }], mark)
    await cardLists.save([CardData.create({ id, parentId: topic.parentId })], mark)
    return id
  }

  /** Answers them as they were saved, in the same order. */
  async function addCards(caller: Caller, added: readonly Card[]) {
    const ids = await store.newIds(added.length)
    const drafts = added.map((card, index) => ({ ...card, id: ids[index]!, lastUpdate: undefined }))
    for (const [parentId, own] of groupBy(drafts, card => card.parentId)) {
      const { userId, mark } = await beginChange(caller, parentId)
      await cards.save(
        own.map(card => ({ ...card, userId })),
        mark,
      )
    }
    const saved = await cards.select(...among('id', ids))
    const byId = new Map(saved.map(card => [card.id, card]))
    return ids.map(id => byId.get(id)!)
  }

  /** Everybody finds a copy, so that the learner can go on changing the topic. */
  async function share(topic: Topic) {
    const { id: setId, name, description, userId } = topic
    // Whatever the device wrote there, everybody reads who really made it.
    const sql = "SELECT coalesce(nullif(name, ''), account) AS name FROM Account WHERE id = ?"
    const userName = (await store.first<{ name: string }>(sql, userId))?.name ?? ''
    const shared = { userId: '', source: SetSource.here, setId }
    const mark = await store.nextMark('')
    const known = 'SELECT topicId FROM ImportedSet WHERE userId = ? AND source = ? AND setId = ?'
    const before = await store.first<{ topicId: Id }>(known, ...Object.values(shared))
    if (before) {
      await store.run('DELETE FROM Published WHERE topicId = ?', before.topicId)
      await words.save('set', before.topicId, '')
    }
    const own = await cards.select('parentId = ? AND status = 1 ORDER BY orderIndex', setId)
    const set = { ...topic, cards: own }
    const topicId = await copySet({ store, tables }, set, { userId: '', userName }, mark)
    await store.put('ImportedSet', { ...shared, topicId }, 'userId', 'source', 'setId')
    await store.run('INSERT INTO Published VALUES(?)', topicId)
    await words.save('set', topicId, [name, userName, description].join(' '))
  }

  return {
    ...reads({
      getTopics: async (caller, { ownerId, parentId, since }) =>
        ownerId
          ? withLists(await rows.changed(caller, topics, ownerId, since, { parentId }))
          : findTopics(caller, since, ['parentId = ?', parentId]),
      getListedTopics: (caller, { ids }) => findTopics(caller, undefined, among('id', ids)),
      getTopicByIds: (caller, { ids }) => findTopics(caller, undefined, among('id', ids)),
      getTopicsOfParents: (caller, { parentIds, since }) =>
        mapOf(parentIds, id => findTopics(caller, since.get(id), ['parentId = ?', id])),
      async getTopicsWaitingStatus(caller, { folderId, appId, openedId, before }) {
        const condition = `status = ${waiting} AND appId = ? AND lastUpdate < ?
          AND (parentId = ? OR importedId IN (?, ?)) AND (userId = ? OR ? = 1)
          ORDER BY lastUpdate DESC LIMIT 10`
        const time = before > 0 ? before : Number.MAX_SAFE_INTEGER
        const folders = [folderId, folderId, openedId]
        const who = [caller.account?.id, Number(caller.isAdmin)]
        return withLists(await topics.select(condition, appId, time, ...folders, ...who))
      },
      getCards: (caller, { parentId, since, limit }) => cardsOf(caller, parentId, since, limit),
      getCardsOfParents: (caller, { parentIds, since, limit }) =>
        mapOf(parentIds, id => cardsOf(caller, id, since.get(id), limit)),
      async getSpecificCardsById(caller, { ids, missingIds, since }) {
        const missing = await findCards(caller, undefined, among('id', missingIds))
        const changed = await findCards(caller, since, among('id', ids))
        return new Map([...changed, ...missing].map(card => [card.id!, card]))
      },
      getCard: async (caller, { id }) => (await findCards(caller, undefined, ['id = ?', id]))[0],
      getCardIdsData: async (caller, { topicIds }) => [
        ...content.select(CardData, ...among('id', topicIds)),
        ...(await findTopics(caller, undefined, among('id', topicIds))).flatMap(({ cardDatas }) => [
          ...cardDatas.values(),
        ]),
      ],
      /** No topic has a video yet. */
      mapVideoForTopic: (_caller, { topicIds }) => new Map(topicIds.map(id => [id, undefined])),
    }),

    ...writes({
      async approveTopic(caller, { userId, topic }) {
        caller.signedIn(userId)
        if (!caller.isAdmin) return -1
        await beginChange(caller, topic.id)
        const [before] = await topics.select(`id = ? AND status = ${waiting}`, topic.id)
        if (!before?.id) return 0
        if (isOwn(before)) {
          await share(before)
          const approved = { status: TopicStatus.published, lastUpdate: undefined }
          await save.topics(caller, [{ ...before, ...approved }])
          return 1
        }
        const { parentId } = topic
        const approved = { parentId, status: TopicStatus.published, importedId: '-1' }
        await save.topics(caller, [{ ...before, ...approved, lastUpdate: undefined }])
        await store.run('INSERT INTO Published VALUES(?) ON CONFLICT DO NOTHING', before.id)
        return 1
      },
    }),

    ...once({
      addNewTopicServer: async (caller, { topic }) => stored(caller, await addTopic(caller, topic)),
      /** A text that a learner wrote: the topic has its title, and the first card the text. */
      async updateTopic(caller, { topic, card }) {
        const id = topic.id ?? (await addTopic(caller, topic))
        const own = { ...card, parentId: id }
        if (card.id) await save.cards(caller, [{ ...own, lastUpdate: undefined }])
        else await addCards(caller, [own])
        const cardIds = (await cardsOf(caller, id)).map(each => each.id!)
        await save.lists(caller, [CardData.create({ id, parentId: topic.parentId, cardIds })])
        const totalCardNum = cardIds.length
        await save.topics(caller, [{ ...topic, id, totalCardNum, lastUpdate: undefined }])
        return stored(caller, id)
      },
      addNewCardServer: async (caller, { card }) => (await addCards(caller, [card]))[0],
      async addNewCardServers(caller, { cards }) {
        const added = await addCards(caller, [...cards.values()])
        return new Map([...cards.keys()].map((id, index) => [id, added[index]!]))
      },
    }),
  }
}
