import { general } from './general.ts'
import { listening } from './listening.ts'

const editions = { general, listening }

/** The edition to build and serve. */
export const editionName = (globalThis.process?.env.EDITION || 'general') as keyof typeof editions
if (!Object.hasOwn(editions, editionName)) {
  throw new Error(
    `There is no edition "${editionName}"; known are ${Object.keys(editions).join(', ')}`,
  )
}
export const edition = editions[editionName]

/** Each edition has its own output folder, so that several can be deployed. */
export const appFolder = editionName === 'general' ? 'dist' : `dist-${editionName}`
