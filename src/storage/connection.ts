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
  /** Makes all changes in one transaction. */
  write(name: DatabaseName, changes: readonly Change[]): void
}

/** Sends requests to the databases, which are open in a worker or, in tests, in the same thread. */
export type Connection = {
  [K in keyof Requests]: (
    ...args: Parameters<Requests[K]>
  ) => Promise<Awaited<ReturnType<Requests[K]>>>
}

/**
 * Why the databases can't be used: another tab has them open, the browser doesn't support them, the
 * storage is full, the content couldn't be loaded, or a statement failed.
 */
export type StorageProblem = 'in use' | 'unsupported' | 'full' | 'content' | 'statement'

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
