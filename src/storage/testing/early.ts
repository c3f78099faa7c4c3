/*
 * Builds `Databases` on a connection that hands statements to the `EarlyRows` of the learner or
 * account database, with no worker involved.
 */
import type { Connection } from '../connection'
import { databasePlans } from '../databases'
import { EarlyRows } from '../early-rows'
import { Databases } from '../store'

/** Databases that answer from early rows only, and fail where SQLite would be needed. */
export function openEarly() {
  const rows = {
    learner: new EarlyRows(databasePlans.learner.tables),
    account: new EarlyRows(databasePlans.account.tables),
  }
  const own = (name: string) => rows[name as keyof typeof rows]
  const connection: Connection = {
    open: async () => {},
    async read(name, sql, args) {
      const found = own(name)?.read(sql, args)
      // Covers a database without early rows, such as `content`, as well as a statement that
      // `EarlyRows` gives no result for.
      if (!found) throw new Error('Needs SQLite')
      return found
    },
    async write(name, changes) {
      for (const change of changes) own(name).write(change)
    },
    keep: async () => {},
  }
  return new Databases(connection)
}
