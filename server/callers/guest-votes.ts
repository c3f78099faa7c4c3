import type { Id } from '../../shared/records/fields'
import type { Store } from '../store/store'
import type { Caller } from './caller'

/** The tables of votes, with the column for what was voted on. One person's vote counts once. */
const votes = { Rating: 'itemId', Liking: 'discussionId' } as const
const mostCounted = 3

/**
 * Keeps only a few votes of guests from the same network on an item, among them this one, since one person can
 * be many guests.
 */
export async function limitGuestVotes(
  store: Store,
  table: keyof typeof votes,
  id: Id,
  caller: Caller,
  guest: string,
) {
  if (caller.account) return
  const about = `${table}.${votes[table]} = ?`
  await store.run(
    `DELETE FROM ${table} WHERE ${about} AND userId IN (
      SELECT GuestSession.id FROM GuestSession JOIN ${table} ON ${table}.userId = GuestSession.id
      WHERE ${about} AND network = ? AND GuestSession.id <> ? ORDER BY GuestSession.id LIMIT 1000 OFFSET ${mostCounted - 1}
    )`,
    id,
    id,
    caller.networkHash,
    guest,
  )
}

/** Gives an account the ratings and likes of the guest who signs in to it. Its own earlier ones stay. */
export async function adoptVotes(store: Store, session: string, userId: string) {
  const guests = await store.all<{ id: string }>(
    'SELECT id FROM GuestSession WHERE session = ?',
    session,
  )
  for (const { id } of guests) {
    for (const [table, about] of Object.entries(votes)) {
      const known = `SELECT ${about} FROM ${table} WHERE userId = ?`
      await store.run(
        `UPDATE ${table} SET userId = ? WHERE userId = ? AND ${about} NOT IN (${known})`,
        userId,
        id,
        userId,
      )
      await store.run(`DELETE FROM ${table} WHERE userId = ?`, id)
    }
  }
}
