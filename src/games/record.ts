import { type GameChanges, type GameLog, type Learner, practice } from '../data/practice'
import { outcomeOf } from './engine/outcome'

export interface Recorded {
  before: Learner
  changes: GameChanges
}

/** Saves all that follows from a practice. */
export async function recordGame(log: GameLog): Promise<Recorded> {
  const before = await practice.loadLearner(log)
  const changes = outcomeOf(log, before)
  await practice.save(changes)
  return { before, changes }
}

/** Records what the app was ended in. Called at each start. */
export async function recordLostGame() {
  for (const log of await practice.keptLogs()) await recordGame(log)
}
