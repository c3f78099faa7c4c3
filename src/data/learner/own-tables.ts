import { AppConstants } from '../../../shared/basics/constants'
import { Card, Topic, type Waiting } from '../../../shared/records'
import { TopicStatus } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import type { RecordType } from '../../../shared/records/record'
import { among } from '../../storage/store'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** Topics or cards that the learner created. */
class OwnTable<T extends Card | Topic> extends SyncedTable<T> {
  constructor(owner: Owner, type: RecordType<T>) {
    super(owner, {
      type,
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
    })
  }

  /** Stores records from the service, without sending them back. */
  accept(records: readonly T[]): Promise<boolean> {
    return this.take(records)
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
      return this.take([...result.values()].flat())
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
    const { result, mark } = await ask('getTopics', {
      ownerId: userId,
      parentId: AppConstants.myDataRootId,
      since,
    })
    const sinceOf = new Map((await this.load()).map(({ id }): [Id, number] => [id!, since]))
    for (const { id } of result) if (!sinceOf.has(id!)) sinceOf.set(id!, -1)
    const hasNewCards = await this.cards.fetchOf(sinceOf)
    return (await this.take(result, mark)) || hasNewCards
  }

  /**
   * A topic that was deleted on one device stays if another one has added cards to it, which the learner hadn't
   * seen there.
   */
  protected override async merging(topics: readonly Topic[]) {
    const deleted = topics.filter(({ status }) => status === -1).map(({ id }) => id!)
    const cards = deleted.length
      ? await this.cards.load(`${among('parentId')} AND status IS NOT -1`, [deleted])
      : []
    const isFilled = new Set(cards.map(({ parentId }) => parentId))
    const waiting = await this.loadWaiting()
    const isBack = ({ id, lastUpdate = -1, status }: Topic) =>
      status === -1 &&
      isFilled.has(id) &&
      !waiting.some(({ recordId, time }) => recordId === id && time > lastUpdate)
    const back = topics.filter(isBack).map(topic => {
      // Only a little later, so that any change by the learner counts more.
      const lastUpdate = (topic.lastUpdate ?? 0) + 1
      return Topic.copy(topic, { status: TopicStatus.published, lastUpdate })
    })
    return [...(await super.merging(topics.filter(topic => !isBack(topic)))), ...this.saving(back)]
  }
}
