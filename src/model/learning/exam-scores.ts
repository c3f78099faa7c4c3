import { EditionConfig } from '../edition'
import type { Score } from '../editions/exam-scores'
import type { Id } from '../records/fields'

const none: ReadonlyMap<number, Score> = new Map()

/** Empty where no exam with a score is prepared for, also in a course of an edition that does. */
export const scoreTable = (appId: Id | undefined) =>
  (appId === EditionConfig.appId && EditionConfig.exam?.scores) || none
