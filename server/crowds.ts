import type { Id } from '../src/model/records/fields'
import type { Caller } from './caller'
import type { Store } from './store'

const tables = { Rating: 'itemId', Liking: 'discussionId' } as const
const mostCounted = 3

/** Only the latest few guests at an address count, since one person can be many guests. */
export async function thinCrowd(
  store: Store,
  table: keyof typeof tables,
  id: Id,
  caller: Caller,
  guest: string,
) {
  if (caller.account) return
  const about = `${table}.${tables[table]} = ?`
  await store.run(
    `DELETE FROM ${table} WHERE ${about} AND userId IN (
      SELECT Guest.id FROM Guest JOIN ${table} ON ${table}.userId = Guest.id
      WHERE ${about} AND network = ? AND Guest.id <> ? ORDER BY Guest.id LIMIT 1000 OFFSET ${mostCounted - 1}
    )`,
    id,
    id,
    caller.place,
    guest,
  )
}
