import { laterThan } from '../../../shared/basics/merge'
import { hasExamScore, scoreTable } from '../../../shared/learning/exam-scores'
import {
  type AnswerMark,
  newScoreData,
  newScoreHistory,
  withAnswerMarks,
} from '../../../shared/learning/statistics'
import { ScoreData, ScoreHistory, Topic } from '../../../shared/records'
import type { Change } from '../../storage/connection'
import { among } from '../../storage/store'
import { newestGoesOn, newestWins } from '../sync/newest-wins'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** The last answers to each test, in editions that have an exam score. */
export class ScoreHistoryTable extends SyncedTable<ScoreHistory> {
  constructor(owner: Owner) {
    super(owner, {
      type: ScoreHistory,
      merging: newestGoesOn({
        after: (before, { answerHistories, lastUpdate }) =>
          withAnswerMarks(before, answerHistories, Infinity, lastUpdate),
        fetch: async ({ ask, userId, appId }) =>
          (await ask('getAppScoreHistories', { userId, appId, since: -1 })).result,
      }),
      fetch: ({ ask, userId, appId }, since) =>
        ask('getAppScoreHistories', { userId, appId, since }),
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
    })
  }

  all(): Promise<ScoreHistory[]> {
    return this.load('appId = ?', [this.owner.appId])
  }

  /** The test's history with these marks added. */
  async withMarks({ id, examCardNum, parentId }: Topic, marks: readonly AnswerMark[]) {
    const { appId, userId } = this.owner
    const [known] = await this.load('appId = ? AND topicId = ?', [appId, id])
    const before = known ?? newScoreHistory(userId, id!, parentId!, appId)
    return withAnswerMarks(before, marks, examCardNum, laterThan(before.lastUpdate))
  }
}

/**
 * How many right answers the test adds to the exam score. The answers are scaled to the number of
 * questions in that part of the exam, so a short test counts as much as a long one.
 */
function worthOf(
  { allCardNum, examCardNum }: Topic,
  history: ScoreHistory,
  part: 'listeningCorrect' | 'readingCorrect',
) {
  const asked = Math.max(history.answerHistories.length, allCardNum || examCardNum)
  return Math.round((history[part] * examCardNum) / asked)
}

/** The learner's exam score. */
export class ScoreTable extends SyncedTable<ScoreData> {
  constructor(
    owner: Owner,
    private readonly histories: ScoreHistoryTable,
  ) {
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

  async current(): Promise<ScoreData> {
    const { userId, appId } = this.owner
    return (await this.load('appId = ?', [appId]))[0] ?? newScoreData(userId, appId)
  }

  /**
   * The changes that make the score fit the answers to all tests, if it doesn't. So it is right even if
   * several devices were offline, since their histories all arrive. `latest` isn't stored yet. Call within a
   * turn.
   */
  async counting(latest?: { test: Topic; history: ScoreHistory }): Promise<Change[]> {
    const histories = new Map((await this.histories.all()).map(one => [one.topicId, one]))
    if (latest) histories.set(latest.test.id, latest.history)
    const stored = this.owner.databases.content.store(Topic)
    const found = await stored.load(among('id'), [[...histories.keys()].map(String)])
    const tests = new Map([...found, ...(latest ? [latest.test] : [])].map(test => [test.id, test]))
    // Without the content, nobody can tell how much each test counts.
    if (!tests.size) return []
    const sum = (part: 'listeningCorrect' | 'readingCorrect') =>
      [...tests].reduce((total, [id, test]) => total + worthOf(test, histories.get(id)!, part), 0)

    const table = scoreTable(this.owner.appId)
    const before = await this.current()
    // The first row of the table is for no right answers.
    const most = table.size - 1
    const listeningCorrect = Math.min(sum('listeningCorrect'), most)
    const readingCorrect = Math.min(sum('readingCorrect'), most)
    const score =
      (table.get(listeningCorrect)?.listeningScore ?? 0) +
      (table.get(readingCorrect)?.readingScore ?? 0)
    const isRight =
      listeningCorrect === before.listeningCorrect &&
      readingCorrect === before.readingCorrect &&
      score === before.score
    if (isRight) return []
    const lastUpdate = laterThan(before.lastUpdate)
    const next = { listeningCorrect, readingCorrect, score, lastUpdate }
    return this.saving([ScoreData.copy(before, next)])
  }

  /** Brings the score up to date after other devices' answers have arrived. Returns whether it changed. */
  async recount(): Promise<boolean> {
    if (!hasExamScore(this.owner.appId)) return false
    const hasChanged = await this.owner.turns.take(async () => {
      const changes = await this.counting()
      this.owner.signal.throwIfAborted()
      await this.here.database.write(changes)
      return changes.length > 0
    })
    if (hasChanged) this.send()
    return hasChanged
  }
}
