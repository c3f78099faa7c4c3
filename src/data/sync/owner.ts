import type { Id } from '../../../shared/records/fields'
import type { ask, Reply } from '../../remote'
import type { Databases } from '../../storage/store'
import type { Mutex } from './mutex'

/** The learner whose records a table holds, and what the table needs to access them. */
export interface Owner {
  readonly userId: string
  readonly appId: Id
  /** Guests' records are never synchronised. */
  readonly hasAccount: boolean
  readonly databases: Databases
  readonly ask: typeof ask
  /**
   * Code that reads rows in order to change them must hold this, so that no other change happens in between, neither
   * here nor in another window.
   */
  readonly mutex: Mutex
  /** Called after each change by the learner. */
  readonly changed: () => void
  /** Called when a change wasn't sent. */
  readonly failed: (error: unknown) => void
  /**
   * Finds out whether the service was restored from a backup, and lets everything wait again that it lost.
   * Throws if the service can't be reached.
   */
  readonly checkService: () => Promise<void>
  /** The same, unless the reply comes from the service as it was at the last check. */
  readonly checkReply: (reply: Reply<unknown>) => Promise<void>
  /** Aborted when the session ends; responses that arrive later must change nothing. */
  readonly signal: AbortSignal
}
