import type { Bench } from './bench'
import { firstSynchronisation } from './first-synchronisation'
import { yearsList } from './years-list'

/** The app of a learner who has used it for years. */
export const years: Bench = async context => [
  ...(await firstSynchronisation(context)),
  ...(await yearsList(context.browser)),
]
