import { AppConstants } from '../../../shared/basics/constants'
import { justAfter } from '../../../shared/basics/merge'
import { languagesOf, languageTag } from '../../../shared/learning/own-cards'
import { Card, Sent, Topic, type Waiting } from '../../../shared/records'
import { Status, TopicStatus } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { fromJson, type Json } from '../../../shared/records/json'
import type { RecordType } from '../../../shared/records/record'
import type { Reply } from '../../remote'
import type { Change } from '../../storage/connection'
import { among, type Database } from '../../storage/store'
import type { Owner } from '../sync/owner'
import { type MissingRequests, waitingAgain } from '../sync/recovery'
import { SyncedTable } from '../sync/synced-table'

/** Of these ids, those of own cards that aren't deleted. */
export async function ownCardsAmong(database: Database, ids: readonly Id[]): Promise<Set<Id>> {
  const { values } = await database.read(`SELECT id FROM Card WHERE ${among('id')}`, [ids])
  return new Set(values.map(String))
}

/** Topics or cards that the learner created. */
class OwnTable<T extends Card | Topic> extends SyncedTable<T> {
  constructor(owner: Owner, type: RecordType<T>) {
    super(owner, {
      type,
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
    })
  }

  /**
   * Stores records that the service has made or changed for the learner, without sending them back. The mark of its
   * `reply` isn't one up to which this device has everything, but tells later whether the service has lost them.
   */
  async accept(records: readonly T[], reply?: Reply<unknown>): Promise<void> {
    if (reply) await this.database.write(this.knowing(`made ${this.markId}`, reply))
    await this.take({ result: records })
  }

  /**
   * Deleted records have no row, but what tells of them is kept: a change made here has to be later, and a service
   * that was restored gets the deletion again.
   */
  protected override async merging(records: readonly T[]): Promise<Change[]> {
    const sentAt = Date.now()
    const deleted = records
      .filter(({ status }) => status === Status.deleted)
      .map(record => Sent.create({ ...this.toWaiting(record), sentAt }))
    return [...(await super.merging(records)), ...this.sent.saving(deleted)]
  }

  protected override async known(records: readonly T[]) {
    const ids = records.map(record => this.waitingId(this.keyOf(record)))
    const sent = await this.sent.load(among('id'), [ids])
    return new Map([
      ...sent.map(({ content, recordId }): [Id, T] => [
        recordId,
        fromJson(this.options.type, JSON.parse(content) as Json),
      ]),
      ...(await super.known(records)),
    ])
  }

  protected override async allAsWaiting(missing: MissingRequests): Promise<Waiting[]> {
    const { userId } = this.owner
    const left = await super.allAsWaiting(missing)
    const isLeft = new Set(left.map(({ id }) => id))
    const fetched = await this.sent.load("userId = ? AND kind = ? AND request = ''", [
      userId,
      this.kind,
    ])
    return [...left, ...fetched.filter(({ id }) => !isLeft.has(id)).map(waitingAgain)]
  }

  /** A lost deletion doesn't count if the record was changed later on another device. */
  protected override renewed(_row: Waiting, record: T): Waiting {
    return this.toWaiting(record)
  }
}

/** Cards that the learner created. They are fetched together with their topics. */
export class OwnCardTable extends OwnTable<Card> {
  constructor(owner: Owner) {
    super(owner, Card)
  }

  /** Gives the topic's languages to its cards. */
  async speakAs(topic: Topic) {
    const languages = languagesOf(topic)
    if (languageTag(languages) !== topic.tag) return
    const isOther = '(frontLanguage IS NOT ? OR backLanguage IS NOT ?)'
    const { backLanguage, frontLanguage } = languages
    await this.adjust(
      `parentId = ? AND ${isOther}`,
      [topic.id, frontLanguage, backLanguage],
      () => languages,
    )
  }

  /**
   * Fetches the cards of topics that changed since a mark. No card is sent meanwhile, or its older version could
   * arrive afterwards.
   */
  fetchOf(sinceOf: ReadonlyMap<Id, number>): Promise<boolean> {
    return this.exchanges.take(async () => {
      if (!sinceOf.size) return false
      const parentIds = [...sinceOf.keys()]
      const asked = { parentIds, since: new Map(sinceOf), limit: -1 }
      const { result } = await this.owner.ask('getCardsOfParents', asked)
      return this.take({ result: [...result.values()].flat() })
    })
  }
}

/** Topics that the learner created. */
export class OwnTopicTable extends OwnTable<Topic> {
  constructor(
    owner: Owner,
    private readonly cards: OwnCardTable,
  ) {
    super(owner, Topic)
  }

  /** Cards go first: what is left in a deleted topic then comes from other devices. */
  protected override async pushAll() {
    await this.cards.synchronise()
    await super.pushAll()
  }

  /** The changes that let the next synchronisation fetch everything. */
  fetchingAll() {
    return this.knownMarks.removing('id = ?', [this.markId])
  }

  /** Fetches the changed cards of all topics, since a changed card doesn't mark its topic as changed. */
  protected override async pull(): Promise<boolean> {
    const { ask, userId } = this.owner
    const since = await this.knownMark()
    const parentId = AppConstants.myDataRootId
    const reply = await ask('getTopics', { ownerId: userId, parentId, since })
    const sinceOf = new Map((await this.load()).map(({ id }): [Id, number] => [id!, since]))
    for (const { id } of reply.result) if (!sinceOf.has(id!)) sinceOf.set(id!, -1)
    const hasNewCards = await this.cards.fetchOf(sinceOf)
    const hasNewTopics = await this.take({ ...reply, since })
    await this.spreadLanguages()
    return hasNewTopics || hasNewCards
  }

  /** Cards that were corrected elsewhere may still have the languages from before their topic's change. */
  private async spreadLanguages() {
    const isOther = "(frontLanguage || '/' || backLanguage) IS NOT tag"
    const topics = await this.load(
      `tag LIKE '%/%' AND EXISTS (SELECT 1 FROM Card WHERE parentId = Topic.id AND ${isOther})`,
    )
    for (const topic of topics) await this.cards.speakAs(topic)
  }

  /**
   * A topic that was deleted on one device stays if another one has added cards to it, which the learner hadn't
   * seen there.
   */
  protected override async merging(topics: readonly Topic[]) {
    const deleted = topics.filter(({ status }) => status === Status.deleted).map(({ id }) => id!)
    const cards = deleted.length ? await this.cards.load(among('parentId'), [deleted]) : []
    const isFilled = new Set(cards.map(({ parentId }) => parentId))
    const waiting = await this.loadWaiting()
    const isBack = ({ id, lastUpdate = -1, status }: Topic) =>
      status === Status.deleted &&
      isFilled.has(id) &&
      !waiting.some(({ recordId, time }) => recordId === id && time > lastUpdate)
    const back = topics.filter(isBack).map(topic => {
      const lastUpdate = justAfter(topic.lastUpdate)
      return Topic.copy(topic, { status: TopicStatus.published, lastUpdate })
    })
    return [...(await super.merging(topics.filter(topic => !isBack(topic)))), ...this.saving(back)]
  }
}
