import type { Id } from '../model/fields'
import type { ArgumentsOf, MethodName, ResultOf } from '../model/methods'
import type { Databases } from '../storage/store'
import type { Turns } from './turns'

export interface Reply<T> {
  readonly result: T
  /** Up to which mark the result holds all changes; absent when rows may be missing. */
  readonly mark?: number
}

export interface Asking {
  /** A request that was sent with this id before only gets its answer again. */
  readonly request?: string
  /** The newest mark that is known here of the rows which are sent. */
  readonly mark?: number
}

/** Calls a method of the service in the background: no dialog, no toast. */
export type Ask = <K extends MethodName>(
  method: K,
  args: ArgumentsOf<K>,
  asking?: Asking,
) => Promise<Reply<ResultOf<K>>>

/** Whose records a table holds, and where they are. */
export interface Owner {
  readonly userId: string
  readonly appId: Id
  /** Guests' records neither leave their device nor are asked for. */
  readonly hasAccount: boolean
  readonly databases: Databases
  readonly ask: Ask
  /** What reads rows in order to write them takes a turn, so that no change comes between. */
  readonly turns: Turns
  /** Told after each change that the learner made. */
  readonly changed: () => void
  /** Ends with the session: what arrives later changes nothing. */
  readonly signal: AbortSignal
}
