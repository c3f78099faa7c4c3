import { newScoreData } from '../../../shared/learning/statistics'
import { ScoreData, ScoreHistory } from '../../../shared/records'
import { newestWins } from '../sync/newest-wins'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** The first answers to each test, as friends' and earlier versions of the app read them. */
export class ScoreHistoryTable extends SyncedTable<ScoreHistory> {
  constructor(owner: Owner) {
    super(owner, {
      type: ScoreHistory,
      merging: newestWins,
      fetch: ({ ask, userId, appId }, since) =>
        ask('getAppScoreHistories', { userId, appId, since }),
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
    })
  }

  all(): Promise<ScoreHistory[]> {
    return this.load('appId = ?', [this.owner.appId])
  }
}

/** The exam score that others see. */
export class ScoreTable extends SyncedTable<ScoreData> {
  constructor(owner: Owner) {
    super(owner, {
      type: ScoreData,
      merging: newestWins,
      async fetch({ ask, userId, appId }) {
        const { result } = await ask('getScoreData', { userId, appId })
        return { result: result ? [result] : [] }
      },
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
    })
  }

  async stored(): Promise<ScoreData> {
    const { userId, appId } = this.owner
    return (await this.load('appId = ?', [appId]))[0] ?? newScoreData(userId, appId)
  }
}
