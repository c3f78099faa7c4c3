import { learner } from '../learner/learner'
import { isFirstVisit } from '../sync/databases'

/** Loads what only devices with topics or cards of an earlier version of the app need. */
async function earlierContent() {
  // A new device has none, and its first screen doesn't wait for SQLite.
  if (isFirstVisit()) return undefined
  const { databases, userId } = learner().owner
  const sql = `SELECT 1 FROM Topic WHERE userId = ? AND length(id) < 15
    UNION ALL SELECT 1 FROM Card WHERE userId = ? AND length(id) < 15
    UNION ALL SELECT 1 FROM Sent WHERE userId = ? AND kind = 'local id' LIMIT 1`
  const found = await databases.learner.query(sql, [userId, userId, userId])
  return found.length ? import('../content/local-ids') : undefined
}

/** Call before a screen shows the topics of somebody who begins to use the app. */
export const renewLocalIds = async () => (await earlierContent())?.replaceLocalIds()

/** Deletes what the service has twice from that time. Call after a synchronisation. */
export const deleteCopies = async () => (await earlierContent())?.deleteCopies()
