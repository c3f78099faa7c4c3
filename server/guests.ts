import type { Store } from './store'

/** What guests can leave behind, and what it is about. One person's vote counts once. */
const votes = { Rating: 'itemId', Liking: 'discussionId' } as const

/** Gives an account the ratings and likes of the guest who signs in to it. Its own earlier ones stay. */
export async function adoptVotes(store: Store, session: string, userId: string) {
  const guests = await store.all<{ id: string }>('SELECT id FROM Guest WHERE session = ?', session)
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
