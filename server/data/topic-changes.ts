import { AppConstants } from '../../shared/basics/constants'
import { groupBy } from '../../shared/basics/group'
import { isOwnId } from '../../shared/basics/own-ids'
import { isOwn, isRejected, isTask } from '../../shared/learning/topics'
import { Card, CardData, Topic } from '../../shared/records'
import { SetSource, Status, TopicStatus, TopicType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { unsentFields, withUnsent } from '../../shared/records/record'
import { Refused } from '../basics/refused'
import { type Caller, shownName } from '../callers/caller'
import type { RecordTable } from '../store/record-table'
import type { SearchIndex } from '../store/search-index'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'
import { copySet, deleteCopy } from './copy-set'
import type { LearnerRows } from './learner-rows'
import type { Live } from './live'
import { isParent, pathUp } from './parents'

const { speakingRootId, writingRootId } = AppConstants

/**
 * A deleted card loses its texts, which makes room for others: a device that brings it back sends all of it. It keeps
 * `originId`, so that the next import of the same set doesn't copy that card again. Deleted topics keep their texts,
 * since cards that another device has added bring them back.
 */
function withoutTexts(card: Card): Card {
  const { id, lastUpdate, orderIndex, originId, parentId, status, type, userId } = card
  if (status !== Status.deleted) return card
  const left = Card.create({ id, lastUpdate, orderIndex, originId, parentId, status, type, userId })
  return withUnsent(left, unsentFields(card))
}

/** What learners and administrators do to topics and their cards, if they may. */
export class TopicChanges {
  readonly store: Store
  readonly tables: Tables
  private readonly searchIndex: SearchIndex
  private readonly live: Live

  constructor({
    learnerRows,
    live,
    store,
    tables,
    searchIndex,
  }: {
    learnerRows: LearnerRows
    live: Live
    store: Store
    tables: Tables
    searchIndex: SearchIndex
  }) {
    this.live = live
    this.store = store
    this.tables = tables
    this.searchIndex = searchIndex
    learnerRows.offer(Topic, (caller, records) => this.saveTopics(caller, records))
    learnerRows.offer(Card, (caller, records) => this.saveCards(caller, records))
    learnerRows.offer(CardData, (caller, records) => this.saveLists(caller, records))
  }

  /**
   * Returns whose topic it is, whether it is new, and the mark of the change to come, if the caller may change it.
   * Published topics are the edition's; all others belong to who made them.
   */
  async authorise(caller: Caller, topicId: Id | undefined) {
    const own = caller.signedIn().id
    const owner = (await this.ownersOf([topicId])).get(topicId ?? '')
    const userId = owner ?? own
    const mark = caller.isAdmin
      ? // What everybody reads changes step by step, so that nobody misses one of two changes.
        await this.store.nextCommonMark('administrators', userId)
      : await this.store.nextMark(userId)
    const published = await this.isPublished(topicId)
    if (!caller.isAdmin && userId !== own) {
      throw new Refused('notAllowed', 'This topic belongs to somebody else')
    }
    if (!caller.isAdmin && published) {
      throw new Refused('notAllowed', 'This topic belongs to the edition now')
    }
    return { userId, mark, isNew: owner === undefined }
  }

  async saveTopics(caller: Caller, records: readonly Topic[]) {
    for (const sent of await this.changed(caller, this.tables.topics, records)) {
      const { mark, isNew, userId } = await this.authorise(caller, sent.id)
      const record = await this.withoutLostApproval(caller, sent)
      const { id, parentId } = record
      await this.mustFit(parentId, id)
      await this.tables.topics.save(await this.withOwners(caller, [record]), mark)
      // Whoever fetches a topic gets the list of its cards, too.
      if (isNew) await this.tables.cardLists.save([CardData.create({ id, parentId })], mark)
      if (record.status === Status.deleted && id) await this.unshare(id)
      this.tell(caller, userId, mark)
    }
  }

  /**
   * After a restore from a backup, devices send topics as public that aren't public any more. These wait for approval
   * again, where their authors had first sent them.
   */
  private async withoutLostApproval(caller: Caller, topic: Topic): Promise<Topic> {
    const { id, parentId, status, type } = topic
    const { deleted, published, shared, waiting } = TopicStatus
    if (isOwn(topic)) {
      if (status !== shared) return topic
      const sql = 'SELECT status FROM Topic WHERE id = ?'
      const before = (await this.store.first<{ status: number }>(sql, id))?.status
      // Only administrators accept what waits, also if an earlier form of it was accepted.
      if (before === waiting && !caller.isAdmin) return { ...topic, status: waiting }
      // What was taken back since isn't offered to all again: the row still tells that it was shared, or is deleted.
      const isKnown = before === shared || before === deleted || (await this.sharedCopy(id!))
      return isKnown ? topic : { ...topic, status: waiting }
    }
    const isAccepted = isTask(topic) && status === published && !isRejected(topic)
    if (!isAccepted || (await this.isPublished(id))) return topic
    const folder = type === TopicType.writing ? writingRootId : speakingRootId
    return { ...topic, status: waiting, importedId: parentId, parentId: folder }
  }

  private async isPublished(id: Id | undefined) {
    const sql = 'SELECT 1 FROM PublishedTopic WHERE topicId = ?'
    return (await this.store.first(sql, id)) !== undefined
  }

  /** The owner's other devices fetch it. An administrator may have accepted or rejected a topic. */
  private tell(caller: Caller, userId: string, mark: number) {
    this.live.publish(`learner/${userId}`, { mark }, caller.session)
  }

  async saveCards(caller: Caller, sent: readonly Card[]) {
    const records = await this.changed(caller, this.tables.cards, sent)
    const [isOne, ids] = among(
      'id',
      records.map(({ id }) => id),
    )
    const sql = `SELECT DISTINCT parentId FROM Card WHERE ${isOne} AND parentId IS NOT NULL`
    const left = await this.store.all<{ parentId: Id }>(sql, ids)
    for (const { parentId } of left) await this.authorise(caller, parentId)
    for (const [parentId, own] of groupBy(records, card => card.parentId)) {
      const { mark, userId } = await this.authorise(caller, parentId)
      // After a restore from a backup, cards may come back before the topic that had got its id here.
      if (!(await this.store.isGivenOut(parentId ?? ''))) await this.mustFit(parentId)
      const cards = await this.withOwners(caller, own)
      await this.tables.cards.save(cards.map(withoutTexts), mark)
      this.tell(caller, userId, mark)
    }
  }

  async saveLists(caller: Caller, records: readonly CardData[]) {
    for (const record of records) {
      const { mark } = await this.authorise(caller, record.id)
      if (!(await this.store.first('SELECT 1 FROM Topic WHERE id = ?', record.id))) {
        throw new Refused('impossible', 'These cards belong to no topic')
      }
      await this.tables.cardLists.save([record], mark)
    }
  }

  /**
   * Leaves out records that aren't newer than their rows. After a restore from a backup, devices send everything again,
   * also texts that were published since, which their authors can't change any more.
   */
  private async changed<T extends Topic | Card>(
    caller: Caller,
    { name }: RecordTable<T>,
    records: readonly T[],
  ): Promise<readonly T[]> {
    const [isOne, ids] = among(
      'id',
      records.map(({ id }) => id),
    )
    const sql = `SELECT id, lastUpdate FROM ${name} WHERE userId = ? AND ${isOne}`
    const found = await this.store.all<{ id: Id; lastUpdate: number }>(
      sql,
      caller.signedIn().id,
      ids,
    )
    const timeOf = new Map(found.map(({ id, lastUpdate }) => [id, lastUpdate]))
    const isKnown = ({ id = '', lastUpdate = -1 }: T) =>
      lastUpdate > 0 && lastUpdate <= (timeOf.get(id) ?? -1)
    return records.filter(record => !isKnown(record))
  }

  /** Whose topics and cards these are. Devices choose ids themselves, so both are asked for one of any kind. */
  private async ownersOf(ids: readonly (Id | undefined)[]): Promise<ReadonlyMap<Id, string>> {
    const [isOne, values] = among('id', ids)
    const sql = `SELECT id, userId FROM Card WHERE ${isOne}
      UNION ALL SELECT id, userId FROM Topic WHERE ${isOne}`
    const found = await this.store.all<{ id: Id; userId: string }>(sql, values, values)
    return new Map(found.map(({ id, userId }) => [id, userId]))
  }

  /**
   * The records with their owners, who stay the same when an administrator changes them. The id of a new one was chosen
   * by its device, or given out here before a restore from a backup.
   */
  private async withOwners<T extends Topic | Card>(caller: Caller, records: readonly T[]) {
    const own = caller.signedIn().id
    const owners = await this.ownersOf(records.map(({ id }) => id))
    const owned: T[] = []
    for (const record of records) {
      const { id = '' } = record
      const userId = owners.get(id)
      if (userId === undefined) {
        if (!isOwnId(id) && !(await this.store.isGivenOut(id))) {
          throw new Refused('impossible', 'A topic or card has to be added first')
        }
        // Somebody else may have signed in on the device since it was made.
        caller.signedIn(record.userId || own)
      } else if (userId !== own && !caller.isAdmin) {
        throw new Refused('notAllowed', 'This belongs to somebody else')
      }
      owned.push({ ...record, userId: userId ?? own })
    }
    return owned
  }

  /** Refuses a parent that doesn't exist yet, or that lies below the topic itself. */
  private async mustFit(parentId: Id | undefined, topicId?: Id) {
    if (!parentId) return
    if (!(await isParent(this.store, parentId, ['Topic', 'Card']))) {
      throw new Refused('impossible', 'There is no such topic')
    }
    if (topicId && (await pathUp(this.store, 'Topic', parentId)).includes(topicId)) {
      throw new Refused('impossible', 'A topic can not lie below itself')
    }
  }

  async addTopic(caller: Caller, topic: Topic) {
    await this.mustFit(topic.parentId)
    const id = await this.store.newId()
    const { userId, mark } = await this.authorise(caller, id)
    await this.tables.topics.save([{ ...topic, id, userId, lastUpdate: undefined }], mark)
    await this.tables.cardLists.save([CardData.create({ id, parentId: topic.parentId })], mark)
    return id
  }

  /** Returns them as they were saved, in the same order. */
  async addCards(caller: Caller, added: readonly Card[]) {
    caller.signedIn()
    const ids = await this.store.newIds(added.length)
    const drafts = added.map((card, index) => ({ ...card, id: ids[index]!, lastUpdate: undefined }))
    for (const [parentId, own] of groupBy(drafts, card => card.parentId)) {
      const { userId, mark } = await this.authorise(caller, parentId)
      await this.mustFit(parentId)
      await this.tables.cards.save(
        own.map(card => ({ ...card, userId })),
        mark,
      )
    }
    return ids
  }

  /** The added cards as they were saved, in the same order. */
  async added(ids: readonly Id[], cards: readonly Card[]) {
    const saved = await this.tables.cards.select(...among('id', ids))
    const byId = new Map(saved.map(card => [card.id, card]))
    return ids.map((id, index) => ({ ...byId.get(id)!, status: cards[index]!.status }))
  }

  /** The author's real name, whatever the device sent. */
  async authorOf({ userId }: Topic) {
    const sql = `SELECT ${shownName} AS name FROM Account WHERE id = ?`
    return (await this.store.first<{ name: string }>(sql, userId))?.name ?? ''
  }

  /**
   * Whether a topic and its cards are as somebody has read them. `read` has the cards with their times, unless these
   * weren't opened: then none may be newer than the topic.
   */
  async isAsRead(read: Topic, now: Topic) {
    const sql = `SELECT id, lastUpdate FROM Card WHERE parentId = ? AND status <> ${Status.deleted}`
    const cards = await this.store.all<{ id: Id; lastUpdate: number }>(sql, now.id)
    const timeOf = new Map(read.cards.map(card => [card.id, card.lastUpdate]))
    const isRead = timeOf.size
      ? cards.length === timeOf.size &&
        cards.every(({ id, lastUpdate }) => timeOf.get(id) === lastUpdate)
      : cards.every(({ lastUpdate }) => lastUpdate <= now.lastUpdate!)
    return isRead && read.lastUpdate === now.lastUpdate
  }

  /** What others get to read of a learner's topic. */
  private cardsOf({ id, userId }: Topic) {
    const isTheirs = `parentId = ? AND userId = ? AND status = ${Status.published}`
    return this.tables.cards.select(`${isTheirs} ORDER BY orderIndex, lastUpdate`, id, userId)
  }

  /** Writes which cards a text has: after a restore from a backup, devices only send the cards themselves again. */
  async listCards(caller: Caller, topic: Topic) {
    const { id, parentId } = topic
    const cardIds = (await this.cardsOf(topic)).map(card => card.id!)
    await this.saveLists(caller, [CardData.create({ id, parentId, cardIds })])
  }

  /**
   * Everybody finds a copy, so that the learner can go on changing the topic. It keeps its ids when the topic is shared
   * again, by which those who have imported it get what is new.
   */
  async share(topic: Topic) {
    const { id: setId, name, description } = topic
    const userName = await this.authorOf(topic)
    const mark = await this.store.nextMark('')
    const earlier = await this.sharedCopy(setId!)
    const set = { ...topic, cards: await this.cardsOf(topic) }
    const topicId = await copySet(this, set, { userId: '', userName }, mark, earlier)
    const shared = { userId: '', source: SetSource.here, setId, topicId }
    await this.store.put('CardSetCopy', shared, 'userId', 'source', 'setId')
    await this.store.run('INSERT INTO PublishedTopic VALUES(?) ON CONFLICT DO NOTHING', topicId)
    await this.searchIndex.save('set', topicId, [name, userName, description].join(' '))
  }

  private async unshare(setId: Id) {
    const copy = await this.sharedCopy(setId)
    if (copy) await deleteCopy(copy, this.store)
  }

  private async sharedCopy(setId: Id) {
    const sql = "SELECT topicId FROM CardSetCopy WHERE userId = '' AND source = ? AND setId = ?"
    return (await this.store.first<{ topicId: Id }>(sql, SetSource.here, setId))?.topicId
  }
}
