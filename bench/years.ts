import type { Bench } from './bench'
import { yearsList } from './years-list'

/** The app of a learner who has used it for years. */
export const years: Bench = async ({ browser }) => [...(await yearsList(browser))]
