import { appId } from '../core/edition'
import type { GameOptions } from '../core/places'
import { userId } from '../core/session'
import {
  type Answer,
  type GameChanges,
  type GameLog,
  type Learner,
  practice,
} from '../data/practice'
import { outcomeOf } from './engine/outcome'

/** The log of a game that began at a place, with the answers so far. */
export const logOf = (
  id: string,
  { topic, topics = [] }: GameOptions,
  answers: readonly Answer[],
): GameLog => ({
  id,
  userId: userId(),
  appId: appId(),
  topicId: topic?.id,
  topicIds: [...new Set([...topics.map(({ id }) => id!), ...answers.map(one => one.topicId)])],
  answers,
})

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
