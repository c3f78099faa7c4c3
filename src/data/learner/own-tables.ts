import { isValidDate } from '../../model/basics/day'
import { AppConstants } from '../../model/edition'
import { Card, Topic } from '../../model/records'
import type { Id } from '../../model/records/fields'
import { simpleName } from '../../model/records/record'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** Cards that the learner created. They are fetched together with their topics. */
export class OwnCardTable extends SyncedTable<Card> {
  constructor(owner: Owner) {
    super(owner, {
      type: Card,
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
      staysHere: ({ id, parentId }) => isValidDate(id) || isValidDate(parentId),
    })
  }

  /** The service refuses cards whose topic it doesn't know, so topics that wait go first. */
  protected override async pushAll() {
    const topics = await this.waiting.load('userId = ? AND kind = ? LIMIT 1', [
      this.owner.userId,
      simpleName(Topic),
    ])
    if (!topics.length) await super.pushAll()
  }

  /** Stores records from the service, without sending them back. */
  accept(cards: readonly Card[]): Promise<boolean> {
    return this.take(cards)
  }
}

/** Topics that the learner created. Those that the service doesn't know yet have a local id. */
export class OwnTopicTable extends SyncedTable<Topic> {
  constructor(
    owner: Owner,
    private readonly cards: OwnCardTable,
  ) {
    super(owner, {
      type: Topic,
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
      staysHere: ({ id }) => isValidDate(id),
    })
  }

  protected override async pushAll() {
    await super.pushAll()
    await this.cards.synchronise()
  }

  accept(topics: readonly Topic[]): Promise<boolean> {
    return this.take(topics)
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
    const known = (await this.load()).flatMap(({ id }) => (isValidDate(id) ? [] : id!))
    const sinceOf = new Map<Id, number>(known.map(id => [id, since]))
    for (const { id } of result) if (!sinceOf.has(id!)) sinceOf.set(id!, -1)
    const cards = sinceOf.size
      ? (
          await ask('getCardsOfParents', {
            parentIds: [...sinceOf.keys()],
            since: sinceOf,
            limit: -1,
          })
        ).result
      : new Map<Id, Card[]>()
    const hasNewCards = await this.cards.accept([...cards.values()].flat())
    return (await this.take(result, mark)) || hasNewCards
  }
}
