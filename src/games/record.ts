import type { GameChanges, GameData, GameLog, Learner } from './data'
import { isRecorded, outcomeOf, progressAfter, reviewDaysOf } from './engine/outcome'

export interface Recorded {
  before: Learner
  changes: GameChanges
}

/** Saves all that follows from a practice. Only then the note of its answers goes. */
export async function recordGame(data: GameData, log: GameLog): Promise<Recorded> {
  const before = await data.loadLearner(log)
  const progress = progressAfter(log, before)
  const days = await data.loadDays(reviewDaysOf(progress, before))
  const changes = outcomeOf(log, before, progress, days)
  await data.save(changes)
  await data.keepLog(undefined)
  return { before, changes }
}

/** Records the game that the app was ended in, if there is one. Called at each start. */
export async function recordLostGame(data: GameData) {
  const log = await data.keptLog()
  if (!log?.answers.length) return
  if (isRecorded(log, await data.loadLearner(log))) await data.keepLog(undefined)
  else await recordGame(data, log)
}
