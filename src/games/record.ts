import { type GameChanges, type GameLog, type Learner, practice } from '../data/practice'
import { outcomeOf } from './engine/outcome'

export interface Recorded {
  before: Learner
  changes: GameChanges
}

/** Saves all that follows from a practice. Only then the note of its answers goes. */
export async function recordGame(log: GameLog): Promise<Recorded> {
  const before = await practice.loadLearner(log)
  const changes = outcomeOf(log, before)
  await practice.save(changes)
  await practice.keepLog()
  return { before, changes }
}

/** Records the game that the app was ended in, if there is one. Called at each start. */
export async function recordLostGame() {
  const log = await practice.keptLog()
  if (log?.answers.length) await recordGame(log)
}
