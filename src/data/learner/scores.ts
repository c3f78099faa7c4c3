/*
 * Syncs the learner's exam score as a table in which the newest record wins, and supplies a fresh
 * score where none is stored.
 */
import { newScoreData } from '../../../shared/learning/statistics'
import { ScoreData } from '../../../shared/records'
import { newestWins } from '../sync/newest-wins'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** The exam score that others see. */
export class ScoreTable extends SyncedTable<ScoreData> {
  constructor(owner: Owner) {
    super(owner, {
      type: ScoreData,
      merging: newestWins,
      // The reply holds one score or none, so it's wrapped in a list; `since` isn't used.
      async fetch({ ask, userId, appId }) {
        const { result } = await ask('getScoreData', { userId, appId })
        return { result: result ? [result] : [] }
      },
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
    })
  }

  /**
   * The fallback is only returned, not saved.
   */
  async stored(): Promise<ScoreData> {
    const { userId, appId } = this.owner
    return (await this.load('appId = ?', [appId]))[0] ?? newScoreData(userId, appId)
  }
}
