import { PostgresStore } from './postgres-store'
import { SqliteStore } from './sqlite-store'
import type { Store } from './store'

/** The store in a file, or in the PostgreSQL that an address names. */
export const openStore = (database: string): Store =>
  /^postgres(ql)?:/.test(database) ? new PostgresStore(database) : new SqliteStore(database)
