import { AppConstants } from '../../../shared/basics/constants'
import { justAfter } from '../../../shared/basics/merge'
import { languagesOf, languageTag } from '../../../shared/learning/own-cards'
import { Card, Topic } from '../../../shared/records'
import { Status, TopicStatus } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { columnNames } from '../../../shared/records/row'
import { mostIds, partLength } from '../../../shared/wire/limits'
import { refusals } from '../../../shared/wire/refusals'
import type { Reply } from '../../remote'
import { among, type Database } from '../../storage/store'
import { codeOf, largestPush, type Merging, type SyncedTableOptions } from '../sync/exchange'
import { newestWins } from '../sync/newest-wins'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** Few enough new topics that one reply can usually have all their cards. */
const mostNew = 500

/** Of these ids, those of own cards that aren't deleted. */
export async function ownCardsAmong(database: Database, ids: readonly Id[]): Promise<Set<Id>> {
  const { values } = await database.read(`SELECT id FROM Card WHERE ${among('id')}`, [ids])
  return new Set(values.map(String))
}

/**
 * The newest wins, but a topic that was deleted on one device stays if another one has added cards to it, which the
 * learner hadn't seen there.
 */
const withCards = (cards: OwnCardTable): Merging<Topic> => ({
  ...newestWins,

  async merge(here, topics) {
    const deleted = topics.filter(({ status }) => status === Status.deleted).map(({ id }) => id!)
    const filling = deleted.length ? await cards.load(among('parentId'), [deleted]) : []
    const isFilled = new Set(filling.map(({ parentId }) => parentId))
    const waiting = await here.loadWaiting()
    const isBack = ({ id, lastUpdate = -1, status }: Topic) =>
      status === Status.deleted &&
      isFilled.has(id) &&
      !waiting.some(({ recordId, time }) => recordId === id && time > lastUpdate)
    const back = topics.filter(isBack).map(topic => {
      const lastUpdate = justAfter(topic.lastUpdate)
      return Topic.copy(topic, { status: TopicStatus.published, lastUpdate })
    })
    const others = topics.filter(topic => !isBack(topic))
    return [...(await newestWins.merge(here, others)), ...here.saving(back)]
  },

  /** Cards go first: what is left in a deleted topic then comes from other devices. */
  async push(exchange) {
    await cards.synchronise()
    await exchange.pushAll(await exchange.here.loadUnsent())
  },
})

/** Topics or cards that the learner created. */
class OwnTable<T extends Card | Topic> extends SyncedTable<T> {
  constructor(owner: Owner, options: Pick<SyncedTableOptions<T>, 'type' | 'merging' | 'pull'>) {
    super(owner, {
      ...options,
      keepsDeleted: true,
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
    })
  }

  /** Those that name files of learners. The database finds them, since reading thousands would block the page. */
  withUploads(): Promise<T[]> {
    return this.load(`instr(concat_ws(' ', ${columnNames(this.here.type)}), 'uploads/')`)
  }

  /**
   * Stores records that the service has made or changed for the learner, without sending them back. The mark of its
   * `reply` isn't one up to which this device has everything, but tells later whether the service has lost them.
   */
  async accept(records: readonly T[], reply?: Reply<unknown>): Promise<void> {
    const { here } = this
    if (reply) await here.database.write(here.knowing(reply, `made ${here.markId}`))
    await this.exchange.storeReply({ result: records })
  }
}

/** Cards that the learner created. They are fetched together with their topics. */
export class OwnCardTable extends OwnTable<Card> {
  constructor(owner: Owner) {
    super(owner, { type: Card, merging: newestWins })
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
    return this.exchange.runExclusive(async () => {
      const left = new Map(sinceOf)
      let hasNews = false
      let most = mostIds
      /** The cards to ask for at a time, if those of a single topic are too long together. */
      let limit: number | undefined
      while (left.size) {
        const isNew = [...left.values()].includes(-1)
        const since = new Map([...left].slice(0, isNew ? Math.min(most, mostNew) : most))
        const parentIds = [...since.keys()]
        const asked = { parentIds, since, limit: limit ?? -1 }
        const reply = await this.owner.ask('getCardsOfParents', asked).catch(error => {
          if (codeOf(error) !== refusals.impossible || limit === 1) throw error
        })
        if (!reply) {
          // Together, their cards are too long for the service.
          if (since.size > 1) most = Math.ceil(since.size / 2)
          else limit = limit ? Math.ceil(limit / 4) : largestPush
          continue
        }
        const { mark, result } = reply
        hasNews =
          (await this.exchange.storeReply({ result: [...result.values()].flat() })) || hasNews
        for (const id of parentIds) {
          // With a mark, the reply has only the first part of very many cards.
          const isPart = (result.get(id)?.length ?? 0) >= (limit ?? partLength)
          if (isPart && mark !== undefined) left.set(id, mark)
          else left.delete(id)
        }
        const goesOn = limit !== undefined && left.has(parentIds[0]!)
        if (!goesOn) [most, limit] = [mostIds, undefined]
      }
      return hasNews
    })
  }
}

/** Topics that the learner created. */
export class OwnTopicTable extends OwnTable<Topic> {
  constructor(
    owner: Owner,
    private readonly cards: OwnCardTable,
  ) {
    super(owner, { type: Topic, merging: withCards(cards), pull: () => this.pull() })
  }

  /** Fetches the changed cards of all topics, since a changed card doesn't mark its topic as changed. */
  private async pull(): Promise<boolean> {
    const { ask, userId } = this.owner
    const parentId = AppConstants.myDataRootId
    let hasNews = false
    for (let hasMore = true; hasMore; ) {
      const since = await this.here.knownMark()
      const reply = await ask('getTopics', { ownerId: userId, parentId, since })
      const { mark = since, result } = reply
      // New topics first, since of these fewer are asked for at a time.
      const sinceOf = new Map(result.map(({ id }): [Id, number] => [id!, -1]))
      for (const { id } of await this.load()) sinceOf.set(id!, since)
      const hasNewCards = await this.cards.fetchOf(sinceOf)
      const hasNewTopics = await this.exchange.storeReply({ ...reply, since })
      hasNews ||= hasNewTopics || hasNewCards
      hasMore = result.length >= partLength && mark > since
    }
    await this.spreadLanguages()
    return hasNews
  }

  /** Cards that were corrected elsewhere may still have the languages from before their topic's change. */
  private async spreadLanguages() {
    const isOther = "(frontLanguage || '/' || backLanguage) IS NOT tag"
    const topics = await this.load(
      `tag LIKE '%/%' AND EXISTS (SELECT 1 FROM Card WHERE parentId = Topic.id AND ${isOther})`,
    )
    for (const topic of topics) await this.cards.speakAs(topic)
  }
}
