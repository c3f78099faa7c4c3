import { fire, on } from '../core/events'
import { currentPlace } from '../core/places'
import { hasDictionary } from '../core/settings'
import { ui } from '../core/ui'
import { useFirstContent } from '../data/content/first'
import { useDatabases } from '../data/sync/databases'
import { StorageError } from '../storage/connection'
import { fetchEngine } from '../storage/new-device'
import { beginOpening } from '../storage/open'
import { text } from '../texts'

export interface Storage {
  /** Ends when the databases are there with their content, or fails when the device can't keep data after all. */
  readonly complete: Promise<void>
  /** Fetches the vocabulary, which not everybody needs at once, and the dictionary for who has a use for it. */
  loadWords(): Promise<void>
}

/**
 * Opens the databases as far as the first screen needs them. On a first visit that is not at all: a small
 * file has the first questions, and the rest comes while the learner answers them.
 */
export async function openStorage(isNew: boolean): Promise<Storage> {
  let tellMissing = () => {}
  const missing = new Promise<void>(resolve => {
    tellMissing = resolve
  })
  const { databases, open } = beginOpening(
    news => (news === 'missing' ? tellMissing() : fire('LearnerDataChangedEvent')),
    isNew ? patiently(fetchEngine) : undefined,
  )
  useDatabases(databases)
  const own = Promise.all([open('learner'), open('account')])
  const content = patiently(() => open('content'))
  const complete = Promise.all([own, content]).then(() => {})
  complete.catch(() => {}) // Whoever waits for it hears of it.
  if (isNew) tellMissing()
  else await own
  const hasContent = await Promise.race([content.then(() => true), missing.then(() => false)])
  const loadWords = async () => {
    await open('vocabulary')
    if (hasDictionary()) await open('dictionary')
  }
  if (hasContent) return { complete, loadWords }

  useFirstContent((await import('virtual:first-content')).default)
  const arrived = complete.then(() => {
    useFirstContent()
    fire('LearnerDataChangedEvent')
  })
  arrived.catch(() => {})
  return { complete: arrived, loadWords }
}

/** Loads until it is done, however often the network goes; says once that something is still missing. */
async function patiently(load: () => Promise<void>): Promise<void> {
  let hasTold = false
  for (let pauseMs = 3000; ; pauseMs = 15_000) {
    try {
      return await load()
    } catch (error) {
      if (error instanceof StorageError && error.problem !== 'content') throw error
      console.warn(error)
      // Below the cover nobody would see it.
      if (!hasTold && currentPlace()) {
        hasTold = true
        ui.toast(text('restComesLater'))
      }
      await nextChance(pauseMs)
    }
  }
}

/** The network came back, or a while has passed. */
function nextChance(pauseMs: number): Promise<void> {
  const waiting = new AbortController()
  return new Promise<void>(resolve => {
    on('OnlineAgainEvent', resolve, waiting.signal)
    setTimeout(resolve, pauseMs)
  }).finally(() => waiting.abort())
}
