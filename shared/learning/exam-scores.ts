import { groupBy } from '../basics/group'
import { EditionConfig } from '../editions/config'
import type { Id } from '../records/fields'

export interface Score {
  correct: number
  listeningScore: number
  readingScore: number
}

/** The most points, half of them for each half of the exam. */
export const highestScore = 990

/**
 * The scores for each number of right answers in one half of the exam. Marked as pure, so that other
 * editions are built without them.
 */
const examScores: ReadonlyMap<number, Score> = /* @__PURE__ */ new Map(
  /* @__PURE__ */ Array.from({ length: 101 }, (_, correct) => [correct, scoreOf(correct)]),
)

function scoreOf(correct: number): Score {
  return {
    correct,
    listeningScore: correct === 0 ? 5 : Math.min(10 + 5 * correct, 495),
    readingScore: correct === 0 ? 5 : Math.max(10, 5 * (correct - 1)),
  }
}

const none: ReadonlyMap<number, Score> = new Map()

/** The score table of an edition. Empty in editions without an exam score, and in courses. */
export const scoreTable = (appId: Id | undefined) =>
  EditionConfig.hasExamScore && appId === EditionConfig.appId ? examScores : none

export const hasExamScore = (appId: Id | undefined) => scoreTable(appId).size > 0

/** How the learner answered the questions of a test the first time. */
export interface TestAnswers {
  /** The folder with this test and others for the same part of the exam. */
  readonly folderId: Id
  readonly isListening: boolean
  readonly right: number
}

/**
 * The right answers in one half of the exam, by which its table is read. Each counts as one question of the exam, and each
 * part of the exam by the test that went best. So neither another test nor a new question lowers a score.
 */
function rightIn(half: readonly TestAnswers[], most: number) {
  const parts = [...groupBy(half, ({ folderId }) => folderId).values()]
  const best = parts.map(tests => Math.max(...tests.map(({ right }) => right)))
  return Math.min(
    best.reduce((sum, right) => sum + right, 0),
    most,
  )
}

/** The exam score after these tests. */
export function scoreAfter(tests: readonly TestAnswers[], appId: Id) {
  const table = scoreTable(appId)
  // The first row of the table is for no right answers.
  const most = table.size - 1
  const [listeningCorrect, readingCorrect] = [true, false].map(isHeard =>
    rightIn(
      tests.filter(({ isListening }) => isListening === isHeard),
      most,
    ),
  ) as [number, number]
  const score =
    (table.get(listeningCorrect)?.listeningScore ?? 0) +
    (table.get(readingCorrect)?.readingScore ?? 0)
  return { listeningCorrect, readingCorrect, score }
}
