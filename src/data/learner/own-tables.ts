import { isValidDate } from '../../model/basics/day'
import { AppConstants } from '../../model/edition'
import { Card, Topic } from '../../model/records'
import type { Id } from '../../model/records/fields'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** Cards that the learner made. They come with the topics that they belong to. */
export class OwnCardTable extends SyncedTable<Card> {
  constructor(owner: Owner) {
    super(owner, {
      type: Card,
      push: ({ ask }, cards) => ask('updateObjects', { records: cards }),
      staysHere: ({ id, parentId }) => isValidDate(id) || isValidDate(parentId),
    })
  }

  /** Takes in what the service has: nothing of it has to go up. */
  accept(cards: readonly Card[]): Promise<boolean> {
    return this.take(cards)
  }
}

/** Topics that the learner made. Those with an id of this device are still unknown to the service. */
export class OwnTopicTable extends SyncedTable<Topic> {
  constructor(
    owner: Owner,
    private readonly cards: OwnCardTable,
  ) {
    super(owner, {
      type: Topic,
      push: ({ ask }, topics) => ask('updateObjects', { records: topics }),
      staysHere: ({ id }) => isValidDate(id),
    })
  }

  accept(topics: readonly Topic[]): Promise<boolean> {
    return this.take(topics)
  }

  /** A changed card doesn't change its topic, so the service is asked for the cards of all. */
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
