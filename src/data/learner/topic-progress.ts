import { TopicHistory, TopicProgress } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { among } from '../../storage/store'
import { newestWins } from '../sync/newest-wins'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

const byTime = (a: { lastUpdate?: number }, b: { lastUpdate?: number }) =>
  (a.lastUpdate ?? 0) - (b.lastUpdate ?? 0)

/** The learner's progress in each topic. */
export class TopicProgressTable extends SyncedTable<TopicProgress> {
  constructor(owner: Owner) {
    super(owner, {
      type: TopicProgress,
      merging: newestWins,
      fetch: ({ ask, userId, appId }, since) =>
        ask('getTopicsProgress', { parentId: '-1', userId, appId, since }),
      push: ({ ask }, records, asking) => ask('updateTopicProgress', { records }, asking),
    })
  }

  /** By topic id; topics that were never visited are missing. */
  async ofTopics(topicIds: readonly Id[]): Promise<Map<Id, TopicProgress>> {
    const { appId } = this.owner
    // A topic can have several parents; the latest record counts.
    const records = await this.load(`appId = ? AND ${among('topicId')}`, [appId, topicIds])
    return new Map(records.sort(byTime).map(record => [record.topicId!, record]))
  }
}

/** The scores of finished games. */
export class TopicHistoryTable extends SyncedTable<TopicHistory> {
  constructor(owner: Owner) {
    super(owner, {
      type: TopicHistory,
      merging: newestWins,
      fetch: ({ ask, userId }, since) =>
        ask('getTopicHistories', { parentId: '-1', userId, since }),
      push: ({ ask }, records, asking) => ask('updateTopicHistory', { records }, asking),
    })
  }

  /** The games that ended since a time. */
  since(time: number): Promise<TopicHistory[]> {
    return this.load('lastUpdate >= ?', [String(time)])
  }

  /** The scores of one topic, the latest last. */
  async ofTopic(topicId: Id): Promise<TopicHistory[]> {
    return (await this.load('parentId = ?', [topicId])).sort(byTime)
  }
}
