import { EditionConfig } from '../model/edition'
import type { Id } from '../model/records/fields'
import { perSession } from './session'

let chosen = EditionConfig.appId
const borrowed: { id: Id }[] = []

/** The root topic that the learner studies, also while a course is open. */
export const ownAppId = (): Id => chosen

/** The root topic whose content the app works on now. */
export const appId = (): Id => borrowed.at(-1)?.id ?? chosen

/** Works on another root topic until the signal ends, as a course does while its screen is open. */
export function borrowAppId(id: Id, signal: AbortSignal) {
  if (signal.aborted) return
  const entry = { id }
  borrowed.push(entry)
  signal.addEventListener('abort', () => borrowed.splice(borrowed.indexOf(entry), 1), {
    once: true,
  })
}

/** The learner picked another root topic for the rest of the run. */
export function chooseAppId(id: Id) {
  chosen = id
}

/** A value that each session has of its own in each edition, and in each course that is open. */
export function perEdition<T>(make: () => T, editionNow = appId): () => T {
  const kept = perSession(() => new Map<Id, T>())
  return () => {
    const values = kept()
    const edition = editionNow()
    if (!values.has(edition)) values.set(edition, make())
    return values.get(edition) as T
  }
}
