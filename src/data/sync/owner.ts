import type { Id } from '../../model/records/fields'
import type { ask } from '../../remote'
import type { Databases } from '../../storage/store'
import type { Turns } from './turns'

/** Whose records a table holds, and where they are. */
export interface Owner {
  readonly userId: string
  readonly appId: Id
  /** Guests' records neither leave their device nor are asked for. */
  readonly hasAccount: boolean
  readonly databases: Databases
  readonly ask: typeof ask
  /** What reads rows in order to write them takes a turn, so that no change comes between. */
  readonly turns: Turns
  /** Told after each change that the learner made. */
  readonly changed: () => void
  /** Ends with the session: what arrives later changes nothing. */
  readonly signal: AbortSignal
}
