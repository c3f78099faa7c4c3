/*
 * Serves topics and cards out of two sources: the content database, and the tables that hold what
 * learners have made. Most reads end in `find`, which asks both with one condition and hides
 * learners' rows that are neither the caller's own nor published, unless an administrator asks.
 * `findTopics` then adds the card lists, while `findCards` gives rows alone. Writes go through
 * `topicChanges`, and `show` answers with what was stored. A learner's text or card set waits
 * until `approveTopic` either shares a copy of it or enters it in `PublishedTopic`, the table that
 * `find` consults.
 */
import { isOwn } from '../../shared/learning/topics'
import { type Card, CardData, type Topic, VideoScenario } from '../../shared/records'
import { Approval, Status, TopicStatus } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { mostCards, pageLength } from '../../shared/wire/limits'
import { type Caller, everyone, learners } from '../callers/caller'
import { removedCard } from '../data/copy-set'
import type { Condition, RecordTable } from '../store/record-table'
import { among } from '../store/sql'
import type { ServiceContext } from './context'
import { mapOf } from './map-of'
import { defineMethods } from './method'

/**
 * Goes into the SQL text itself, so it takes no placeholder and doesn't shift the values bound
 * after it.
 */
const { waiting } = TopicStatus
/** In characters, of each text in a list of topics. */
export const longestShown = 10_000
/** In characters: the ids of all cards that a topic may have. */
const longestList = 20 * mostCards

/** Learners make topics and cards of their own; an administrator can publish them among the content. */
const isPublished = 'id IN (SELECT topicId FROM PublishedTopic)'
/**
 * The parent has to be published and both rows have to belong to one learner. A card that somebody
 * else puts below a published topic therefore doesn't appear to everybody.
 */
const isPublishedCard = `EXISTS (
  SELECT 1 FROM PublishedTopic JOIN Topic ON Topic.id = topicId
  WHERE topicId = Card.parentId AND Topic.userId = Card.userId
)`

/** Reads topics, from the content and from learners. */
export const topics = defineMethods({
  getTopics: {
    way: 'read',
    callers: everyone,
    // Topics of one owner come without lists and get them here; `findTopics` adds them itself.
    run: async (caller, { ownerId, parentId, since }, context) =>
      ownerId
        ? withLists(await changedTopics(caller, ownerId, parentId, since, context), context)
        : findTopics(caller, since, ['parentId = ?', parentId], context),
  },
  getListedTopics: {
    way: 'read',
    callers: everyone,
    run: (caller, { ids }, context) => findTopics(caller, undefined, among('id', ids), context),
  },
  getTopicByIds: {
    way: 'read',
    callers: everyone,
    run: (caller, { ids }, context) => findTopics(caller, undefined, among('id', ids), context),
  },
  getTopicsOfParents: {
    way: 'read',
    callers: everyone,
    // A parent without an entry in `since` counts as never read, and `find` then returns whatever
    // the caller may see below it.
    run: (caller, { parentIds, since }, context) =>
      mapOf(parentIds, id => findTopics(caller, since.get(id), ['parentId = ?', id], context)),
  },
  mapVideoForTopic: {
    way: 'read',
    callers: everyone,
    // The content may have no table of videos, and selecting from it would then fail.
    run(_caller, { topicIds }, { content }) {
      const videos = content.has(VideoScenario)
        ? content.select(VideoScenario, ...among('id', topicIds))
        : []
      const found = new Map(
        videos.map(({ caption, heading, id, url }) => [
          id,
          VideoScenario.create({ caption, heading, id, url, status: Status.published }),
        ]),
      )
      // Every id that was asked for gets a key: of '5' and '6', where only '5' has a video, '6'
      // comes back with undefined.
      return new Map(topicIds.map(id => [id, found.get(id)]))
    },
  },
})

/** Adds topics, and publishes those of learners. */
export const ownTopics = defineMethods({
  addNewTopicServer: {
    way: 'add',
    callers: learners,
    storesMore: true,
    add: async (caller, { topic }, { topicChanges }) => [
      await topicChanges.addTopic(caller, topic),
    ],
    show: (caller, { topic }, [id], context) => stored(caller, id!, topic, context),
  },
  /** A text that a learner wrote: the topic has its title, and the first card the text. */
  updateTopic: {
    way: 'add',
    callers: learners,
    storesMore: true,
    // The topic is saved twice, because its number of cards is known only after the card has been
    // stored and the cards below the topic have been read again.
    async add(caller, { topic, card }, context) {
      const { topicChanges: changes } = context
      // A topic without an id gets one here, which the card and the list below need as their
      // parent.
      const id = topic.id ?? (await changes.addTopic(caller, topic))
      // It may be new here, with an id that its device has chosen.
      if (topic.id) await changes.saveTopics(caller, [{ ...topic, lastUpdate: undefined }])
      // Whatever parent the device sent, the card belongs to this topic.
      const own = { ...card, parentId: id }
      if (card.id) await changes.saveCards(caller, [{ ...own, lastUpdate: undefined }])
      else await changes.addCards(caller, [own])
      // Read back rather than counted from the request, which carries one card: a topic that had
      // two and gets a third ends with three ids in its list and a `totalCardNum` of 3.
      const cards = await findCards(caller, undefined, ['parentId = ?', id], context)
      const cardIds = cards.map(each => each.id!)
      await changes.saveLists(caller, [CardData.create({ id, parentId: topic.parentId, cardIds })])
      const totalCardNum = cardIds.length
      await changes.saveTopics(caller, [{ ...topic, id, totalCardNum, lastUpdate: undefined }])
      // Comes last, so that whoever hears of the change finds the card, the list and the count
      // together.
      await caller.tellChange()
      return [id]
    },
    show: (caller, { topic }, [id], context) => stored(caller, id!, topic, context),
  },
  getTopicsWaitingStatus: {
    way: 'read',
    callers: everyone,
    async run(caller, { folderId, appId, openedId, before }, context) {
      // Pages run from the newest backwards: a device passes the `lastUpdate` of its last row as
      // `before` to get the next ones. Learners find their own waiting topics, an administrator
      // those of everybody.
      const condition = `status = ${waiting} AND appId = ? AND lastUpdate < ?
        AND (parentId = ? OR importedId IN (?, ?)) AND (userId = ? OR ? = 1)
        ORDER BY lastUpdate DESC LIMIT ${pageLength}`
      // Zero or less asks for the first page, with no upper bound in practice.
      const time = before > 0 ? before : Number.MAX_SAFE_INTEGER
      // In the order of the placeholders: the folder is compared with `parentId` and again with
      // `importedId`, the opened one with `importedId` alone.
      const folders = [folderId, folderId, openedId]
      const who = [caller.account?.id, Number(caller.isAdmin)]
      const values = [appId, time, ...folders, ...who]
      const found = await context.tables.topics.selectShort(longestShown, condition, ...values)
      // Lists of ids may be longer than the texts, hence a limit of their own.
      return withLists(found, context, longestList)
    },
  },
  approveTopic: {
    way: 'once',
    callers: ['administrator'],
    // Published apps expect this in place of a refusal.
    resultForOthers: Approval.notPermitted,
    storesMore: true,
    // Learners can change a text while an administrator reads it, so the stored row must still be
    // waiting and match what was read. Repeating an approval finds no waiting row and gives
    // `notWaiting`.
    async run(caller, { userId, topic }, { live, store, tables, topicChanges: changes }) {
      caller.signedIn(userId)
      await changes.authorise(caller, topic.id)
      const [before] = await tables.topics.select(`id = ? AND status = ${waiting}`, topic.id)
      if (!before?.id || !(await changes.isAsRead(topic, before))) return Approval.notWaiting
      // Nobody has read the rest.
      const name = before.name.slice(0, longestShown)
      // A name or description of 12,000 characters keeps its first 10,000, as many as the list of
      // waiting topics has shown.
      const read = { ...before, name, description: before.description.slice(0, longestShown) }
      // A card set is given to others as a shared copy. The learner's own topic keeps its full
      // text and changes only its status, and it gets no row in `PublishedTopic`.
      if (isOwn(before)) {
        await changes.share(read)
        const approved = { status: TopicStatus.shared, lastUpdate: undefined }
        await changes.saveTopics(caller, [{ ...before, ...approved }])
        return Approval.done
      }
      // The administrator chooses where the text appears: this parent replaces the stored one.
      const { parentId } = topic
      const userName = await changes.authorOf(before)
      const approved = { userName, parentId, status: TopicStatus.published, importedId: '-1' }
      const text = { ...read, ...approved, lastUpdate: undefined }
      // A text that was published before and waited again already has its row, which then stays as
      // it is.
      await store.run('INSERT INTO PublishedTopic VALUES(?) ON CONFLICT DO NOTHING', before.id)
      await changes.listCards(caller, text)
      await changes.saveTopics(caller, [text])
      live.publish(`topics/${parentId}`)
      return Approval.done
    },
  },
})

export const cards = defineMethods({
  getCards: {
    way: 'read',
    callers: everyone,
    maxPageLength: mostCards,
    // The limit cuts the joined list, in which cards of the content come before those of learners.
    run: async (caller, { parentId, since, limit }, context) =>
      (await findCards(caller, since, ['parentId = ?', parentId], context)).slice(0, limit),
  },
  getCardsOfParents: {
    way: 'read',
    callers: everyone,
    maxPageLength: mostCards,
    run: (caller, { parentIds, since, limit }, context) =>
      mapOf(parentIds, async id => {
        const isAsked: Condition = ['parentId = ?', id]
        // If one parent's rows stop at mark 40 and another's at 25, the caller's mark becomes 25,
        // and the next request gets the rest of both. A parent that was read to its end has no
        // mark and changes nothing.
        const { found, mark } = await findCardPart(caller, since.get(id), isAsked, context, limit)
        // The reply is complete up to the earliest of these marks.
        if (mark !== undefined) caller.mark = Math.min(caller.mark ?? mark, mark)
        return found
      }),
  },
  getSpecificCardsById: {
    way: 'read',
    callers: everyone,
    // The device lacks the cards of `missingIds`, so they come whatever their age; those of `ids`
    // come only if they changed after `since`.
    async run(caller, { ids, missingIds, since }, context) {
      const missing = await findCards(caller, undefined, among('id', missingIds), context)
      const changed = await findCards(caller, since, among('id', ids), context)
      return new Map([...changed, ...missing].map(card => [card.id!, card]))
    },
  },
  /** Questions about a card may come long after it was removed. */
  getCard: {
    way: 'read',
    callers: everyone,
    async run(caller, { id }, context) {
      const [card] = await findCards(caller, undefined, ['id = ?', id], context)
      // A published card is answered as it is. For any other, and when none was found, a caller
      // with an account gets the removed card first, if there is one.
      if (!caller.account || card?.status === Status.published) return card
      return (await removedCard(id, caller.account.id, context)) ?? card
    },
  },
  getCardIdsData: {
    way: 'read',
    callers: everyone,
    async run(caller, { topicIds }, context) {
      // Learners' lists are reached through their topics, so a list comes only if the caller may
      // see its topic.
      const found = await findTopics(caller, undefined, among('id', topicIds), context)
      return [
        ...context.content.select(CardData, ...among('id', topicIds)),
        ...found.flatMap(({ cardDatas }) => [...cardDatas.values()]),
      ]
    },
  },
  addNewCardServer: {
    way: 'add',
    callers: learners,
    storesMore: true,
    add: (caller, { card }, { topicChanges }) => topicChanges.addCards(caller, [card]),
    show: async (_caller, { card }, ids, { topicChanges }) =>
      (await topicChanges.added(ids, [card]))[0],
  },
  addNewCardServers: {
    way: 'add',
    callers: learners,
    storesMore: true,
    add: (caller, { cards }, { topicChanges }) =>
      topicChanges.addCards(caller, [...cards.values()]),
    // Keys and values of a map run in the same order, so the index leads from each stored card
    // back to the key under which the device sent it. This needs `added` to keep the order of the
    // cards.
    async show(_caller, { cards }, ids, { topicChanges }) {
      const added = await topicChanges.added(ids, [...cards.values()])
      return new Map([...cards.keys()].map((id, index) => [id, added[index]!]))
    },
  },
})

/**
 * What the caller may see of a condition's rows, from the content and from learners. With a `mark`, there may be more
 * learners' rows after it.
 */
async function find<T extends object>(
  caller: Caller,
  made: RecordTable<T>,
  published: string,
  since: number | undefined,
  [condition, ...values]: Condition,
  { content }: ServiceContext,
  most = mostCards,
) {
  // Without `since`, -1 lets even rows with mark 0 through the strict comparison.
  const time = since ?? -1
  // The condition is joined with AND and without brackets, so one that contains OR has to bring
  // its own.
  const fromContent = content.select(
    made.type,
    `CAST(lastUpdate AS INTEGER) > ? AND ${condition}`,
    time,
    ...values,
  )
  // `published` must hold no placeholders: the values after the caller's would otherwise move to
  // the wrong places.
  const { records, mark } = await made.selectPart(
    most,
    `mark > ? AND (userId = ? OR ? = 1 OR ${published}) AND ${condition}`,
    time,
    caller.account?.id,
    Number(caller.isAdmin),
    ...values,
  )
  return { found: [...fromContent, ...records], mark }
}

const findTopics = async (
  caller: Caller,
  since: number | undefined,
  condition: Condition,
  context: ServiceContext,
) =>
  withLists(
    (await find(caller, context.tables.topics, isPublished, since, condition, context)).found,
    context,
  )

/**
 * Leaving out `most`, or passing undefined, gives the default of `find`.
 */
const findCardPart = (
  caller: Caller,
  since: number | undefined,
  condition: Condition,
  context: ServiceContext,
  most?: number,
) => find(caller, context.tables.cards, isPublishedCard, since, condition, context, most)

const findCards = async (...asked: Parameters<typeof findCardPart>): Promise<Card[]> =>
  (await findCardPart(...asked)).found

const changedTopics = (
  caller: Caller,
  ownerId: string,
  parentId: Id | undefined,
  since: number | undefined,
  { learnerRows, tables }: ServiceContext,
) => learnerRows.changed(caller, tables.topics, ownerId, since, { parentId })

/** The device has no other way to learn which cards a learner's topic holds. */
async function withLists(found: Topic[], { tables }: ServiceContext, longest?: number) {
  // Changes the given topics in place. One without a stored list keeps the `cardDatas` that it
  // had.
  const ids = found.map(topic => topic.id)
  const [isOne, values] = among('id', ids)
  const known = longest
    ? await tables.cardLists.selectShort(longest, isOne, values)
    : await tables.cardLists.select(isOne, values)
  const lists = new Map(known.map(list => [list.id, list]))
  for (const topic of found) {
    const list = lists.get(topic.id)
    if (list?.id) topic.cardDatas = new Map([[list.id, list]])
  }
  return found
}

/**
 * As it was saved, with its cards and their list. Where the answer comes late, the learner may have deleted
 * meanwhile what then seemed to be there twice.
 */
async function stored(caller: Caller, id: Id, { status }: Topic, context: ServiceContext) {
  // Undefined means that the topic is gone or not visible to the caller. The status is the one
  // that the device sent, even if the stored one differs by now.
  const [topic] = await findTopics(caller, undefined, ['id = ?', id], context)
  if (!topic) return undefined
  const cards = await findCards(caller, undefined, ['parentId = ?', id], context)
  return { ...topic, status, cards }
}
