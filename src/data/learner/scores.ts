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

  /** The test as it is after these marks, and how many more right answers of each part it has. */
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
 * What the right answers of a test add to the score. A test with fewer questions than the exam has of
 * its kind counts as much as that part of the exam.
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
      push: ({ ask }, records) => ask('updateObjects', { records }),
    })
  }

  async current(): Promise<ScoreData> {
    const { userId, appId } = this.owner
    return (await this.load('appId = ?', [appId]))[0] ?? newScoreData(userId, appId)
  }

  /** The changes that add right answers to the score, or take them back. Takes place within a turn. */
  async adding(listening: number, reading: number) {
    const table = scoreTable(this.owner.appId)
    const before = await this.current()
    // The table begins with no right answer.
    const next = withCorrectCounts(before, listening, reading, table.size - 1)
    next.score =
      (table.get(next.listeningCorrect)?.listeningScore ?? 0) +
      (table.get(next.readingCorrect)?.readingScore ?? 0)
    next.lastUpdate = laterThan(before.lastUpdate)
    return this.saving([next])
  }
}
