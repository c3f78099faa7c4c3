import { laterThan } from '../../model/basics/merge'
import { scoreTable } from '../../model/learning/exam-scores'
import {
  type AnswerMark,
  newScoreData,
  newScoreHistory,
  withAnswerMarks,
  withCorrectCounts,
} from '../../model/learning/statistics'
import { ScoreData, ScoreHistory, type Topic } from '../../model/records'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** The last answers to each test, in editions that have an exam score. */
export class ScoreHistoryTable extends SyncedTable<ScoreHistory> {
  constructor(owner: Owner) {
    super(owner, {
      type: ScoreHistory,
      fetch: ({ ask, userId, appId }, since) =>
        ask('getAppScoreHistories', { userId, appId, since }),
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
    })
  }

  all(): Promise<ScoreHistory[]> {
    return this.load('appId = ?', [this.owner.appId])
  }

  /**
   * Adds these marks to the test's history. Also returns how many more right answers each part has
   * than before.
   */
  async withMarks(test: Topic, marks: readonly AnswerMark[]) {
    const { id, examCardNum, parentId } = test
    const { appId, userId } = this.owner
    const [known] = await this.load('appId = ? AND topicId = ?', [appId, id])
    const before = known ?? newScoreHistory(userId, id!, parentId!, appId)
    const after = withAnswerMarks(before, marks, examCardNum, laterThan(before.lastUpdate))
    return {
      history: after,
      listening:
        worthOf(test, after, 'listeningCorrect') - worthOf(test, before, 'listeningCorrect'),
      reading: worthOf(test, after, 'readingCorrect') - worthOf(test, before, 'readingCorrect'),
    }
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
  constructor(owner: Owner) {
    super(owner, {
      type: ScoreData,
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

  /** The changes that add right answers to the score, or subtract them. Call within a turn. */
  async adding(listening: number, reading: number) {
    const table = scoreTable(this.owner.appId)
    const before = await this.current()
    // The first row of the table is for no right answers.
    const next = withCorrectCounts(before, listening, reading, table.size - 1)
    next.score =
      (table.get(next.listeningCorrect)?.listeningScore ?? 0) +
      (table.get(next.readingCorrect)?.readingScore ?? 0)
    next.lastUpdate = laterThan(before.lastUpdate)
    return this.saving([next])
  }
}
