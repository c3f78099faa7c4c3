import { TopicStatus } from '../src/model/codes'
import type { Id } from '../src/model/fields'
import { Card, CardData, Topic } from '../src/model/records'
import type { Caller } from './caller'
import { type Desk, once, reads, writes } from './methods'
import { Refused } from './refused'
import { among, type Condition, type Rows } from './rows'

const { waiting } = TopicStatus

/** Learners make topics and cards of their own; an administrator can publish them among the content. */
const isPublished = 'id IN (SELECT topicId FROM Published)'
const isPublishedCard = `EXISTS (
  SELECT 1 FROM Published JOIN Topic ON Topic.id = topicId
  WHERE topicId = Card.parentId AND Topic.userId = Card.userId
)`

/** The edition's content, and what learners add to it. */
export function topics({ store, tables, rows, content }: Desk) {
  const { cardLists, cards, topics } = tables

  /** What the caller may see of a condition's rows, from the content and from learners. */
  function find<T extends object>(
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
      ...[time, ...values],
    )
    const fromLearners = made.select(
      `mark > ? AND (userId = ? OR ? OR ${published}) AND ${condition}`,
      ...[time, caller.account?.id ?? null, Number(caller.isAdmin), ...values],
    )
    return [...fromContent, ...fromLearners]
  }

  const findTopics = (caller: Caller, since: number | undefined, condition: Condition) =>
    withLists(find(caller, topics, isPublished, since, condition))

  const findCards = (caller: Caller, since: number | undefined, condition: Condition) =>
    find(caller, cards, isPublishedCard, since, condition)

  /** The device has no other way to learn which cards a learner's topic holds. */
  function withLists(found: Topic[]) {
    const ids = found.map(topic => topic.id)
    const lists = new Map(cardLists.select(...among('id', ids)).map(list => [list.id, list]))
    for (const topic of found) {
      const list = lists.get(topic.id)
      if (list?.id) topic.cardDatas = new Map([[list.id, list]])
    }
    return found
  }

  function cardsOf(caller: Caller, parentId: Id | undefined, since?: number, limit = -1) {
    const found = findCards(caller, since, ['parentId = ?', parentId ?? null])
    return limit > 0 ? found.slice(0, limit) : found
  }

  /** Published topics are the edition's; all others belong to who made them. */
  function checkOwner(caller: Caller, topicId: Id | undefined) {
    const topic = store.first<{ userId: string; published: number }>(
      `SELECT userId, ${isPublished} AS published FROM Topic WHERE id = ?`,
      topicId ?? null,
    )
    if (!topic || caller.isAdmin) return topic?.userId
    if (topic.userId !== caller.signedIn().id || topic.published) {
      throw new Refused('notAllowed', 'This topic belongs to somebody else')
    }
    return topic.userId
  }

  const save = {
    topics(caller: Caller, records: readonly Topic[]) {
      for (const { id } of records) checkOwner(caller, id)
      topics.save(
        records.map(each => ownedBy(caller, 'Topic', each)),
        store.nextMark(),
      )
    },
    cards(caller: Caller, records: readonly Card[]) {
      for (const { id, parentId } of records) {
        const before = store.first<Card>('SELECT parentId FROM Card WHERE id = ?', id ?? null)
        checkOwner(caller, parentId)
        checkOwner(caller, before?.parentId)
      }
      cards.save(
        records.map(each => ownedBy(caller, 'Card', each)),
        store.nextMark(),
      )
    },
    lists(caller: Caller, records: readonly CardData[]) {
      for (const { id } of records) {
        checkOwner(caller, id)
        if (!store.first('SELECT 1 FROM Topic WHERE id = ?', id ?? null)) {
          throw new Refused('impossible', 'These cards belong to no topic')
        }
      }
      cardLists.save(records, store.nextMark())
    },
  }
  rows.offer(Topic, save.topics)
  rows.offer(Card, save.cards)
  rows.offer(CardData, save.lists)

  /** The record with its owner, whom an administrator's changes leave. Ids are only given here. */
  function ownedBy<T extends Topic | Card>(caller: Caller, table: 'Topic' | 'Card', record: T): T {
    const sql = `SELECT userId FROM ${table} WHERE id = ?`
    const { id } = caller.signedIn()
    const known = store.first<{ userId: string }>(sql, record.id ?? null)
    if (!known) throw new Refused('impossible', 'A topic or card has to be added first')
    if (known.userId !== id && !caller.isAdmin) {
      throw new Refused('notAllowed', 'This belongs to somebody else')
    }
    return { ...record, userId: known.userId }
  }

  /** As it was saved, with its cards and their list. */
  function stored(caller: Caller, id: Id) {
    const [topic] = findTopics(caller, undefined, ['id = ?', id])
    if (topic) topic.cards = cardsOf(caller, id)
    return topic
  }

  function addTopic(caller: Caller, topic: Topic) {
    const id = store.newId()
    const { id: userId } = caller.signedIn()
    topics.save([{ ...topic, id, userId, lastUpdate: undefined }], store.nextMark())
    save.lists(caller, [CardData.create({ id, parentId: topic.parentId })])
    return id
  }

  function addCard(caller: Caller, card: Card) {
    const id = store.newId()
    const userId = checkOwner(caller, card.parentId) ?? caller.signedIn().id
    cards.save([{ ...card, id, userId, lastUpdate: undefined }], store.nextMark())
    return cards.select('id = ?', id)[0]!
  }

  return {
    ...reads({
      getTopics: (caller, { ownerId, parentId, since }) =>
        ownerId
          ? withLists(rows.changed(caller, topics, ownerId, since, { parentId }))
          : findTopics(caller, since, ['parentId = ?', parentId ?? null]),
      getListedTopics: (caller, { ids }) => findTopics(caller, undefined, among('id', ids)),
      getTopicByIds: (caller, { ids }) => findTopics(caller, undefined, among('id', ids)),
      getTopicsOfParents: (caller, { parentIds, since }) =>
        new Map(parentIds.map(id => [id, findTopics(caller, since.get(id), ['parentId = ?', id])])),
      getTopicsWaitingStatus(caller, { folderId, appId, openedId, before }) {
        const condition = `status = ${waiting} AND appId = ? AND lastUpdate < ?
          AND (parentId = ? OR importedId IN (?, ?)) AND (userId = ? OR ?)
          ORDER BY lastUpdate DESC LIMIT 10`
        const time = before > 0 ? before : Number.MAX_SAFE_INTEGER
        const folders = [folderId ?? null, folderId ?? null, openedId ?? null]
        const who = [caller.account?.id ?? null, Number(caller.isAdmin)]
        return withLists(topics.select(condition, appId ?? null, time, ...folders, ...who))
      },
      getCards: (caller, { parentId, since, limit }) => cardsOf(caller, parentId, since, limit),
      getCardsOfParents: (caller, { parentIds, since, limit }) =>
        new Map(parentIds.map(id => [id, cardsOf(caller, id, since.get(id), limit)])),
      getSpecificCardsById(caller, { ids, missingIds, since }) {
        const missing = findCards(caller, undefined, among('id', missingIds))
        const changed = findCards(caller, since, among('id', ids))
        return new Map([...changed, ...missing].map(card => [card.id!, card]))
      },
      getCard: (caller, { id }) => findCards(caller, undefined, ['id = ?', id ?? null])[0],
      getCardIdsData: (caller, { topicIds }) => [
        ...content.select(CardData, ...among('id', topicIds)),
        ...findTopics(caller, undefined, among('id', topicIds)).flatMap(({ cardDatas }) => [
          ...cardDatas.values(),
        ]),
      ],
      /** No topic has a video yet. */
      mapVideoForTopic: (_caller, { topicIds }) => new Map(topicIds.map(id => [id, undefined])),
    }),

    ...writes({
      approveTopic(caller, { userId, topic }) {
        caller.signedIn(userId)
        if (!caller.isAdmin) return -1
        const [before] = topics.select(`id = ? AND status = ${waiting}`, topic.id ?? null)
        if (!before?.id) return 0
        const { parentId } = topic
        const approved = { parentId, status: TopicStatus.published, importedId: '-1' }
        save.topics(caller, [{ ...before, ...approved, lastUpdate: undefined }])
        store.run('INSERT OR IGNORE INTO Published VALUES(?)', before.id)
        return 1
      },
    }),

    ...once({
      addNewTopicServer: (caller, { topic }) => stored(caller, addTopic(caller, topic)),
      /** A text that a learner wrote: the topic has its title, and the first card the text. */
      updateTopic(caller, { topic, card }) {
        const id = topic.id ?? addTopic(caller, topic)
        const own = { ...card, parentId: id }
        if (card.id) save.cards(caller, [{ ...own, lastUpdate: undefined }])
        else addCard(caller, own)
        const cardIds = cardsOf(caller, id).map(each => each.id!)
        save.lists(caller, [CardData.create({ id, parentId: topic.parentId, cardIds })])
        const totalCardNum = cardIds.length
        save.topics(caller, [{ ...topic, id, totalCardNum, lastUpdate: undefined }])
        return stored(caller, id)
      },
      addNewCardServer: (caller, { card }) => addCard(caller, card),
      addNewCardServers: (caller, { cards }) =>
        new Map([...cards].map(([id, card]) => [id, addCard(caller, card)])),
    }),
  }
}
