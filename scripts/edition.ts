import { general } from '../src/model/editions/general.ts'
import { listening } from '../src/model/editions/listening.ts'

const editions = { general, listening }

/** Which of the apps is built and served. */
export const editionName = (process.env.EDITION || 'general') as keyof typeof editions
if (!Object.hasOwn(editions, editionName)) {
  throw new Error(
    `There is no edition "${editionName}"; known are ${Object.keys(editions).join(', ')}`,
  )
}
export const edition = editions[editionName]

/** Each app has a folder of its own, so that one service after the other can take it from there. */
export const appFolder = editionName === 'general' ? 'dist' : `dist-${editionName}`
