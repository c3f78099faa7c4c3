import type { Id } from '../records/fields'
import { edition } from './chosen'

/** Set when the app is built; empty when the code runs in Node. */
export const buildSettings: Record<string, string | undefined> = import.meta.env ?? {}

/**
 * The edition's switches, which the build replaces by their values. It finds them where they are written like
 * `EditionConfig.appId`. Tests change this copy.
 */
export const EditionConfig = /* @__PURE__ */ Object.assign({}, edition)

const listeningApps = new Set<Id>([
  '6307075185442816',
  '5137420165054464',
  '5702387421413376',
  '4690656746274816',
  '5761053073866752',
  '5669125336596480',
])

/** Whether questions can be asked by sound. */
export const isListeningEdition = (appId: Id) =>
  EditionConfig.appMode === 'language' || listeningApps.has(appId)
