import type { Id } from '../../shared/records/fields'

/** Runs a search for each id, and returns the results by id. */
export async function mapOf<T>(ids: readonly Id[], find: (id: Id) => Promise<T>) {
  const found = new Map<Id, T>()
  for (const id of new Set(ids)) found.set(id, await find(id))
  return found
}
