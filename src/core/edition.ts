import { EditionConfig } from '../../shared/editions/config'
import type { Id } from '../../shared/records/fields'
import { perPerson, perSession } from './session'

const chosen = perPerson(() => ({ id: EditionConfig.appId, name: '' }))
const borrowed: { id: Id }[] = []

/** The learner's root topic, even while a course is open. */
export const ownAppId = (): Id => chosen().id

/** The root topic that the app currently works with: an open course, or else the learner's own. */
export const appId = (): Id => borrowed.at(-1)?.id ?? ownAppId()

/** Switches to another root topic until the signal is aborted, for instance while a course is open. */
export function borrowAppId(id: Id, signal: AbortSignal) {
  if (signal.aborted) return
  const entry = { id }
  borrowed.push(entry)
  signal.addEventListener('abort', () => borrowed.splice(borrowed.indexOf(entry), 1), {
    once: true,
  })
}

/** Changes the learner's root topic until the app is closed or somebody else signs in. */
export function chooseAppId(id: Id, name = '') {
  Object.assign(chosen(), { id, name })
}

/** The name of the app, or of the root topic that was chosen instead of its own. */
export function contentName() {
  const { id, name } = chosen()
  return (id === EditionConfig.appId ? '' : name.toUpperCase()) || EditionConfig.appName
}

/**
 * Creates a separate value for each session and edition, on first use. An open course counts as an
 * edition.
 */
export function perEdition<T>(make: () => T, editionNow = appId): () => T {
  const kept = perSession(() => new Map<Id, T>())
  return () => {
    const values = kept()
    const edition = editionNow()
    if (!values.has(edition)) values.set(edition, make())
    return values.get(edition) as T
  }
}
