import type { Answer, GameLog } from '../../../shared/learning/game-log'
import { text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { fire } from '../../core/events'
import type { GameOptions } from '../../core/places'
import { session, userId } from '../../core/session'
import { ui, withLoading } from '../../core/ui'
import { practice, type Recorded } from '../../data/study/practice'
import { announceGame, gamesElsewhere } from '../../device/windows'

/** Creates the log of a game from its place and the answers so far. */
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

/**
 * Saves a practice that is over. If that fails and the learner doesn't want to try again, returns nothing
 * and saves it later.
 */
export async function recordNow(played: GameLog): Promise<Recorded | undefined> {
  const { person } = session()
  for (;;) {
    // A guest who signs in meanwhile takes the game along.
    const log = { ...played, userId: userId() }
    const { signal } = session()
    try {
      return await withLoading(() => practice.record(log))
    } catch (error) {
      console.error(error)
    }
    if (session().person !== person) {
      // It waits until the learner is back.
      recordLater(log)
      return undefined
    }
    if (signal.aborted) continue
    const answer = await ui.ask({
      title: text('errorOccurred'),
      text: text('notSavedYet'),
      buttons: [text('tryAgain'), text('back')],
    })
    if (answer === 0) continue
    recordLater(log)
    return undefined
  }
}

/** Games that couldn't be saved, usually because the device's storage is full. */
const unsaved = new Map<string, GameLog>()
const pauseMs = 20_000
let isPlanned = false

/** Saves the game as soon as possible, with repeated attempts while the app is open. */
export function recordLater(log: GameLog) {
  unsaved.set(log.id, log)
  announceGame(log.id)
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
    // Another learner may have signed in meanwhile.
    if (log.userId !== userId() || log.appId !== appId()) continue
    try {
      await practice.record(log)
      unsaved.delete(log.id)
      fire('LearnerDataChangedEvent')
    } catch (error) {
      console.warn(error)
    }
  }
  plan()
}

let search: Promise<void> | undefined

/** Saves games that were interrupted, such as by closing the app. Called at each start. */
export function recordLostGame() {
  // Two searches at the same time would find the same games.
  search ??= recordKept(gamesElsewhere).finally(() => {
    search = undefined
  })
  return search
}

/** Before a log-out, also saves the games that are open in other windows, as if they had been left. */
export async function recordOpenGames() {
  await search?.catch(console.warn)
  await recordKept()
}

async function recordKept(findOpen = async (): Promise<ReadonlySet<string>> => new Set()) {
  const logs = await practice.keptLogs()
  // Asked afterwards: the databases may have been with another window for minutes, in which a game began.
  const open = await findOpen()
  // `unsaved` has the complete logs, while the stored ones may lack the last answers.
  const lost = logs.filter(({ id }) => !unsaved.has(id) && !open.has(id))
  for (const log of lost) await practice.record(log)
  if (lost.length) fire('LearnerDataChangedEvent')
}
