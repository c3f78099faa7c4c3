import type { Edition } from './edition'
import * as editions from './editions.ts'

type Name = keyof typeof editions

/** Set in the app when it is built. Elsewhere, the environment variable `EDITION` selects the edition. */
declare const __EDITION__: Name

/** The edition to build and serve. */
export const editionName =
  typeof __EDITION__ === 'undefined'
    ? known(globalThis.process?.env.EDITION || 'general')
    : __EDITION__
export const edition: Edition =
  // biome-ignore lint/performance/noDynamicNamespaceImportAccess: the build knows the name, and leaves out the others
  editions[typeof __EDITION__ === 'undefined' ? editionName : __EDITION__]

/** Each edition has its own output folder, so that several can be deployed. */
export const appFolder = editionName === 'general' ? 'dist' : `dist-${editionName}`

function known(name: string) {
  if (Object.hasOwn(editions, name)) return name as Name
  throw new Error(`There is no edition "${name}"; known are ${Object.keys(editions).join(', ')}`)
}
