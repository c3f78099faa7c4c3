import type { Value } from '../../shared/records/row'
import type { DatabaseName } from './databases'

/** An SQL statement that runs once for each row of values. */
export interface Change {
  readonly sql: string
  readonly values: readonly Value[]
}

export interface Rows {
  readonly columns: readonly string[]
  /** The values of all rows in one flat array, which is faster to transfer than an array per row. */
  readonly values: readonly Value[]
}

export interface Requests {
  open(name: DatabaseName): void
  read(name: DatabaseName, sql: string, args: readonly Value[]): Rows
  /** Makes all changes in one transaction. If they are an `entry` of the journal, they are only made once. */
  write(name: DatabaseName, changes: readonly Change[], entry?: string): void
  /** With `true`, no other window of the app can change anything until the same call with `false`. */
  keep(isKept: boolean): void
}

/** The id of the text that names the last entries of the journal which a database has. */
export const lastEntries = 'last journal entry'

/** Sends requests to the databases, which are open in a worker or, in tests, in the same thread. */
export type Connection = {
  [K in keyof Requests]: (
    ...args: Parameters<Requests[K]>
  ) => Promise<Awaited<ReturnType<Requests[K]>>>
}

/**
 * Why the databases can't be used: the browser doesn't support them, the storage is full, the content couldn't be
 * loaded, or a statement failed.
 */
export type StorageProblem = 'unsupported' | 'full' | 'content' | 'statement'

export class StorageError extends Error {
  override readonly name = 'StorageError'

  constructor(
    readonly problem: StorageProblem,
    message: string,
  ) {
    super(message)
  }
}

/** Whether the device has no room for a change. */
export const isFull = (error: unknown) => error instanceof StorageError && error.problem === 'full'
