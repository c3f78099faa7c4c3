import { laterThan } from '../model/merge'
import { ScoreData, ScoreHistory } from '../model/records'
import { newScoreData, withCorrectCounts } from '../model/statistics'
import { scoreTable } from '../texts/scores'
import type { Owner } from './owner'
import { SyncedTable } from './synced-table'

/** The latest answers in each test of an edition that has an exam score. */
export class ScoreHistoryTable extends SyncedTable<ScoreHistory> {
  constructor(owner: Owner) {
    super(owner, {
      type: ScoreHistory,
      fetch: ({ ask, userId, appId }, since) =>
        ask('getAppScoreHistories', { userId, appId, since }),
      push: ({ ask }, records) => ask('updateObjects', { records }),
    })
  }

  all(): Promise<ScoreHistory[]> {
    return this.load('appId = ?', [this.owner.appId])
  }
}

/** The learner's exam score. */
export class ScoreTable extends SyncedTable<ScoreData> {
  constructor(owner: Owner) {
    super(owner, {
      type: ScoreData,
      async fetch({ ask, userId, appId }) {
        const { result } = await ask('getScoreData', { userId, appId })
        return { result: result ? [result] : [] }
      },
      push: ({ ask }, records) => ask('updateObjects', { records }),
    })
  }

  async current(): Promise<ScoreData> {
    const { userId, appId } = this.owner
    return (await this.load('appId = ?', [appId]))[0] ?? newScoreData(userId, appId)
  }

  /** Adds right answers to the score, or takes them back. */
  async add(listening: number, reading: number): Promise<void> {
    const table = scoreTable(this.owner.appId)
    // The table begins with no right answer; without one the counts have no end.
    const most = table.size ? table.size - 1 : undefined
    await this.owner.turns.take(async () => {
      const before = await this.current()
      const next = withCorrectCounts(before, listening, reading, most)
      next.score =
        (table.get(next.listeningCorrect)?.listeningScore ?? 0) +
        (table.get(next.readingCorrect)?.readingScore ?? 0)
      next.lastUpdate = laterThan(before.lastUpdate)
      await this.database.write(this.saving([next]))
    })
    this.send()
  }
}
