import { EditionConfig } from '../editions/config'
import type { Id } from '../records/fields'

export interface Score {
  correct: number
  listeningScore: number
  readingScore: number
}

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
