import type { Value } from '../model/records/row'
import type { DatabaseName } from './databases'

/** A statement and the values of as many rows as it runs for, one after the other. */
export interface Change {
  readonly sql: string
  readonly values: readonly Value[]
}

export interface Rows {
  readonly columns: readonly string[]
  /** The values of all rows in one flat array: it travels faster than an array a row. */
  readonly values: readonly Value[]
}

export interface Requests {
  open(name: DatabaseName): void
  read(name: DatabaseName, sql: string, args: readonly Value[]): Rows
  /** Carries out all of the changes or, when it fails, none. */
  write(name: DatabaseName, changes: readonly Change[]): void
}

/** Carries requests to where the databases are open: a worker, or the same thread in tests. */
export type Connection = {
  [K in keyof Requests]: (
    ...args: Parameters<Requests[K]>
  ) => Promise<Awaited<ReturnType<Requests[K]>>>
}

/**
 * Why the databases can't be used: another tab holds them, the browser can't keep them,
 * no room is left for them, the content couldn't be loaded, or a statement failed.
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
