import { appId } from '../core/edition'
import type { GameOptions } from '../core/places'
import { userId } from '../core/session'
import { practice } from '../data/study/practice'
import type { Answer, GameLog } from '../model/learning/game-log'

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

/** Games that the device had no room for, not even for their answers. */
const unsaved = new Map<string, GameLog>()
const pauseMs = 20_000
let isPlanned = false

/** Tries again and again while the app is open. */
export function recordLater(log: GameLog) {
  unsaved.set(log.id, log)
  plan()
}

function plan() {
  if (isPlanned || !unsaved.size) return
  isPlanned = true
  setTimeout(recordUnsaved, pauseMs)
}

async function recordUnsaved() {
  isPlanned = false
  for (const log of unsaved.values()) {
    // Somebody else may have logged in meanwhile.
    if (log.userId !== userId() || log.appId !== appId()) continue
    try {
      await practice.record(log)
      unsaved.delete(log.id)
    } catch (error) {
      console.warn(error)
    }
  }
  plan()
}

/** Records what the app was ended in. Called at each start. */
export async function recordLostGame() {
  for (const log of await practice.keptLogs()) {
    // The device may have had room for the first answers only.
    if (!unsaved.has(log.id)) await practice.record(log)
  }
}
