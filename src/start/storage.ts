import { text } from '../../shared/texts'
import { fire, on } from '../core/events'
import { currentPlace } from '../core/places'
import { hasDictionary } from '../core/settings'
import { ui } from '../core/ui'
import { useFirstContent } from '../data/content/first'
import { followContent } from '../data/study/reviews'
import { useDatabases } from '../data/sync/databases'
import type { StorageError } from '../storage/connection'
import { fetchEngine } from '../storage/new-device'
import { beginOpening } from '../storage/open'
import { firstQuestion } from './first-question'
import { OtherWindow } from './other-window'

export interface Storage {
  /** Whether all data is lost when the page is closed. Known when `complete` has resolved. */
  isTemporary(): boolean
  /** Whether the device has no room for new data. */
  isFull(): boolean
  /** Resolves when the learner's own data and the content are there. Rejects if the device can't store data. */
  readonly complete: Promise<void>
  /** Loads the vocabulary and, if the learner needs one, the dictionary. */
  loadWords(): Promise<void>
}

/**
 * Opens the databases that the first screen needs. On a first visit none are needed: a small file
 * contains the first questions, and the content loads in the background.
 */
export async function openStorage(isNew: boolean): Promise<Storage> {
  let tellMissing = () => {}
  const missing = new Promise<void>(resolve => {
    tellMissing = resolve
  })
  let isTemporary = false
  let isFull = false
  const { databases, open, useHere } = beginOpening(
    news => {
      if (news === 'temporary') isTemporary = true
      else if (news === 'full') isFull = true
      else if (news === 'missing') tellMissing()
      // On a first visit, the databases may still lack what was done here.
      else if (news === 'changed') own.then(() => otherWindow.catchUp(), console.warn)
      else if (news === 'renewed') fire('LearnerDataChangedEvent')
      else otherWindow.hear(news)
    },
    // SQLite is larger than all scripts that the first question waits for, and would delay them.
    isNew ? firstQuestion.then(() => retryForever(fetchEngine)) : undefined,
  )
  const otherWindow = new OtherWindow(useHere)
  const own = Promise.all([open('learner'), open('account')])
  useDatabases(databases, isNew ? own : undefined)
  // Without room for the learner's own data, the app can't be used at all.
  const content = own.then(() => retryForever(() => open('content')))
  const complete = Promise.all([own, content]).then(() => {})
  complete.catch(() => {}) // Errors are handled where `complete` is awaited.
  if (isNew) tellMissing()
  else await own
  const hasContent = await Promise.race([content.then(() => true), missing.then(() => false)])
  const loadWords = async () => {
    await open('vocabulary')
    if (hasDictionary()) await open('dictionary')
  }
  const more = { isTemporary: () => isTemporary, isFull: () => isFull, loadWords }
  if (hasContent) return { complete, ...more }

  await retryForever(async () => useFirstContent((await import('virtual:first-content')).default))
  const arrived = complete.then(() => {
    useFirstContent()
    fire('LearnerDataChangedEvent')
  })
  arrived.catch(() => {})
  return { complete: arrived, ...more }
}

/** Suspends reviews of questions that the content lacks, also when it is renewed or answers come from other devices. */
export function checkReviews(signal: AbortSignal) {
  const check = () => followContent().catch(console.warn)
  on('LearnerDataChangedEvent', check, signal)
  return check()
}

/** Repeats a download until it succeeds. Tells the learner once that some content is still missing, and why. */
async function retryForever(load: () => Promise<void>): Promise<void> {
  let hasTold = false
  for (let pauseMs = 3000; ; pauseMs = 15_000) {
    try {
      return await load()
    } catch (error) {
      const { problem } = error as Partial<StorageError>
      const isFull = problem === 'full'
      if (problem && problem !== 'content' && !isFull) throw error
      console.warn(error)
      // A message would be hidden behind the cover.
      if (!hasTold && currentPlace()) {
        hasTold = true
        ui.toast(text(isFull ? 'storageFull' : 'restComesLater'))
      }
      await nextChance(pauseMs)
    }
  }
}

/** Resolves when the network is available again, or after a pause. */
function nextChance(pauseMs: number): Promise<void> {
  const waiting = new AbortController()
  return new Promise<void>(resolve => {
    on('OnlineAgainEvent', resolve, waiting.signal)
    setTimeout(resolve, pauseMs)
  }).finally(() => waiting.abort())
}
