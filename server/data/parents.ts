import type { Id } from '../../shared/records/fields'
import { isServiceId, type Store } from '../store/store'

type Table = 'Topic' | 'Card' | 'Discussion' | 'Conversation'

/** Deeper than topics, cards and comments are nested. */
const mostLevels = 10

/**
 * Whether something can lie below this id. One of this service has to be in a table: the ids to come can be
 * guessed, and what lay below one would belong to whatever gets it later.
 */
export async function isParent(store: Store, id: Id, tables: readonly Table[]) {
  if (!isServiceId(id)) return true
  for (const table of tables) {
    if (await store.first(`SELECT 1 FROM ${table} WHERE id = ?`, id)) return true
  }
  return false
}

/** The ids from this one up to the highest that the table leads to; endless circles are cut. */
export async function pathUp(store: Store, table: Table, id: Id): Promise<Id[]> {
  const sql = `WITH RECURSIVE above(id, level) AS (
      SELECT CAST(? AS TEXT), 0
      UNION ALL
      SELECT ${table}.parentId, above.level + 1 FROM above JOIN ${table} ON ${table}.id = above.id
        WHERE above.level < ${mostLevels} AND ${table}.parentId IS NOT NULL
    ) SELECT id FROM above ORDER BY level`
  return (await store.all<{ id: Id }>(sql, id)).map(row => row.id)
}
