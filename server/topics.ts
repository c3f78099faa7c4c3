/*
 * Answers requests about topics and cards: reading them, letting an administrator approve a
 * waiting topic, and adding new ones. The central read joins rows of the content with those
 * learners' rows that the caller may see, and topics then get the list of their cards. Approvals
 * and additions share one object for changes. An addition has two steps: the first stores and
 * returns ids, the second builds the answer from the request and these ids.
 */
import { isOwn } from '../src/model/learning/topics'
import { CardData, type Topic, VideoScenario } from '../src/model/records'
import { TopicStatus } from '../src/model/records/codes'
import type { Id } from '../src/model/records/fields'
import type { Caller } from './caller'
import { adds, reads, type ServiceContext, writes } from './methods'
import { among, type Condition, mapOf, type Rows } from './rows'
import { TopicChanges } from './topic-changes'

const { waiting } = TopicStatus

/** Learners make topics and cards of their own; an administrator can publish them among the content. */
const isPublished = 'id IN (SELECT topicId FROM Published)'
/**
 * The owner is compared too: a card that somebody else put under a published topic doesn't become
 * visible with it. The text refers to Card of the surrounding query, so it only fits a selection
 * of cards.
 */
const isPublishedCard = `EXISTS (
  SELECT 1 FROM Published JOIN Topic ON Topic.id = topicId
  WHERE topicId = Card.parentId AND Topic.userId = Card.userId
)`

/** The edition's content, and what learners add to it. */
export function topics(context: ServiceContext) {
  const { content, rows, store, tables } = context
  const { cardLists, cards, topics } = tables
  const changes = new TopicChanges(context)

  /** What the caller may see of a condition's rows, from the content and from learners. */
  async function find<T extends object>(
    caller: Caller,
    made: Rows<T>,
    published: string,
    since: number | undefined,
    [condition, ...values]: Condition,
  ) {
    // Without a time, -1 also lets rows with time 0 through. With 500, a row at 500 is left out
    // and one at 501 is found.
    const time = since ?? -1
    const fromContent = content.select(
      made.type,
      `CAST(lastUpdate AS INTEGER) > ? AND ${condition}`,
      time,
      ...values,
    )
    // The values follow the order of the placeholders, the condition's own last; the text in
    // `published` has none. The condition is joined without brackets, so one with OR at its top
    // level must bring its own, or it would undo the check of the owner.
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
    // One query fetches the lists of all topics, instead of one for each.
    const known = await cardLists.select(...among('id', ids))
    const lists = new Map(known.map(list => [list.id, list]))
    for (const topic of found) {
      const list = lists.get(topic.id)
      // The topics are changed in place. One without a stored list keeps what it had.
      if (list?.id) topic.cardDatas = new Map([[list.id, list]])
    }
    return found
  }

  async function cardsOf(caller: Caller, parentId: Id | undefined, since?: number, limit = -1) {
    const found = await findCards(caller, since, ['parentId = ?', parentId])
    // The limit cuts the list only after all cards were read. Zero or less, like the default of
    // -1, means no limit.
    return limit > 0 ? found.slice(0, limit) : found
  }

  /**
   * As it was saved, with its cards and their list. Where the answer comes late, the learner may have deleted
   * meanwhile what then seemed to be there twice.
   */
  async function stored(caller: Caller, id: Id, { status }: Topic) {
    const [topic] = await findTopics(caller, undefined, ['id = ?', id])
    // The status is the one that was sent, not the one in the row. If the topic is gone, the
    // answer is undefined and no cards are read.
    return topic && { ...topic, status, cards: await cardsOf(caller, id) }
  }

  return {
    ...reads({
      getTopics: async (caller, { ownerId, parentId, since }) =>
        ownerId
          ? withLists(await rows.changed(caller, topics, ownerId, since, { parentId }))
          : findTopics(caller, since, ['parentId = ?', parentId]),
      getListedTopics: (caller, { ids }) => findTopics(caller, undefined, among('id', ids)),
      getTopicByIds: (caller, { ids }) => findTopics(caller, undefined, among('id', ids)),
      // Each parent has its own time in `since`; a parent without one gets all its topics.
      getTopicsOfParents: (caller, { parentIds, since }) =>
        mapOf(parentIds, id => findTopics(caller, since.get(id), ['parentId = ?', id])),
      async getTopicsWaitingStatus(caller, { folderId, appId, openedId, before }) {
        const condition = `status = ${waiting} AND appId = ? AND lastUpdate < ?
          AND (parentId = ? OR importedId IN (?, ?)) AND (userId = ? OR ? = 1)
          ORDER BY lastUpdate DESC LIMIT 10`
        // Zero or less asks for the newest ten. Otherwise only topics strictly older than `before`
        // come, so the `lastUpdate` of the last one received leads to the next ten, though others
        // with that same time are passed over.
        const time = before > 0 ? before : Number.MAX_SAFE_INTEGER
        // The folder is there twice, since a topic may match by its parent or by its `importedId`.
        // These three values and the two of `who` must stay in the order of the condition.
        const folders = [folderId, folderId, openedId]
        const who = [caller.account?.id, Number(caller.isAdmin)]
        return withLists(await topics.select(condition, appId, time, ...folders, ...who))
      },
      getCards: (caller, { parentId, since, limit }) => cardsOf(caller, parentId, since, limit),
      getCardsOfParents: (caller, { parentIds, since, limit }) =>
        mapOf(parentIds, id => cardsOf(caller, id, since.get(id), limit)),
      async getSpecificCardsById(caller, { ids, missingIds, since }) {
        // Missing cards are read without a time, since an old card that the device lacks would
        // otherwise never reach it.
        const missing = await findCards(caller, undefined, among('id', missingIds))
        const changed = await findCards(caller, since, among('id', ids))
        // A card in both results appears once, and the missing one, coming later, counts.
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
      mapVideoForTopic(_caller, { topicIds }) {
        const videos = content.has(VideoScenario)
          ? content.select(VideoScenario, ...among('id', topicIds))
          : []
        const found = new Map(
          videos.map(({ caption, heading, id, url }) => [
            id,
            VideoScenario.create({ caption, heading, id, url, status: 1 }),
          ]),
        )
        // Each requested id gets an entry, with undefined where there is no video.
        return new Map(topicIds.map(id => [id, found.get(id)]))
      },
    }),

    ...writes({
      async approveTopic(caller, { userId, topic }) {
        caller.signedIn(userId)
        // The answer is -1 for callers who aren't administrators, 0 if no such topic is waiting,
        // and 1 once it is approved. A second approval thus finds nothing waiting and gives 0.
        if (!caller.isAdmin) return -1
        await changes.begin(caller, topic.id)
        const [before] = await topics.select(`id = ? AND status = ${waiting}`, topic.id)
        if (!before?.id) return 0
        if (isOwn(before)) {
          await changes.share(before)
          const approved = { status: TopicStatus.published, lastUpdate: undefined }
          await changes.saveTopics(caller, [{ ...before, ...approved }])
          return 1
        }
        // Only the id and the new parent come from the request. All else is taken from the stored
        // row, so the request can't change the topic's other fields.
        const { parentId } = topic
        const approved = { parentId, status: TopicStatus.published, importedId: '-1' }
        await changes.saveTopics(caller, [{ ...before, ...approved, lastUpdate: undefined }])
        await store.run('INSERT INTO Published VALUES(?) ON CONFLICT DO NOTHING', before.id)
        return 1
      },
    }),

    ...adds({
      addNewTopicServer: {
        add: async (caller, { topic }) => [await changes.addTopic(caller, topic)],
        show: (caller, { topic }, [id]) => stored(caller, id!, topic),
      },
      /** A text that a learner wrote: the topic has its title, and the first card the text. */
      updateTopic: {
        async add(caller, { topic, card }) {
          // An existing topic keeps its id, and a new one is stored first, because the card needs
          // the id as its parent.
          const id = topic.id ?? (await changes.addTopic(caller, topic))
          const own = { ...card, parentId: id }
          if (card.id) await changes.saveCards(caller, [{ ...own, lastUpdate: undefined }])
          else await changes.addCards(caller, [own])
          // The card must be saved before this, or it would be absent from the list and the count.
          // If the topic had two cards and a third was added, `cardIds` has three ids and
          // `totalCardNum` becomes 3.
          const cardIds = (await cardsOf(caller, id)).map(each => each.id!)
          await changes.saveLists(caller, [
            CardData.create({ id, parentId: topic.parentId, cardIds }),
          ])
          const totalCardNum = cardIds.length
          await changes.saveTopics(caller, [{ ...topic, id, totalCardNum, lastUpdate: undefined }])
          return [id]
        },
        show: (caller, { topic }, [id]) => stored(caller, id!, topic),
      },
      addNewCardServer: {
        add: (caller, { card }) => changes.addCards(caller, [card]),
        show: async (_caller, { card }, ids) => (await changes.added(ids, [card]))[0],
      },
      addNewCardServers: {
        add: (caller, { cards }) => changes.addCards(caller, [...cards.values()]),
        async show(_caller, { cards }, ids) {
          const added = await changes.added(ids, [...cards.values()])
          // Keys and values of a map come in the same order, so the card at an index belongs to
          // the key at that index. The answer keeps the keys of the request.
          return new Map([...cards.keys()].map((id, index) => [id, added[index]!]))
        },
      },
    }),
  }
}
