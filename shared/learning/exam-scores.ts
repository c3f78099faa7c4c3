import { EditionConfig } from '../editions/config'
import type { Score } from '../editions/exam-scores'
import type { Id } from '../records/fields'

const none: ReadonlyMap<number, Score> = new Map()

/** The score table of an edition. Empty in editions without an exam score, and in courses. */
export const scoreTable = (appId: Id | undefined) =>
  (appId === EditionConfig.appId && EditionConfig.exam?.scores) || none

export const hasExamScore = (appId: Id | undefined) => scoreTable(appId).size > 0
