import { SystemLog } from '../src/model/records'
import { type Desk, reads } from './methods'
import { Refused } from './refused'

/** Far more than the app writes. */
const longest = 1000

/** What learners did, as their friends are to see it. */
export function activities({ store, rows }: Desk) {
  store.define(`
    CREATE TABLE IF NOT EXISTS Activity(
      id TEXT PRIMARY KEY,
      appId TEXT,
      userId TEXT NOT NULL,
      userName TEXT,
      message TEXT NOT NULL,
      time INTEGER NOT NULL,
      UNIQUE(userId, time, message)
    )
  `)

  rows.offer(SystemLog, (caller, records) => {
    for (const { appId, message = '', time, userId, userName } of records) {
      const { id } = caller.signedIn(userId ?? '')
      if (message.length > longest || (userName?.length ?? 0) > longest) {
        throw new Refused('impossible', 'This activity is too long')
      }
      // No device tells of tomorrow, and a repeated request of nothing new.
      const now = Date.now()
      const sql = `INSERT INTO Activity(id, appId, userId, userName, message, time)
        VALUES(?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`
      const values = [store.newId(), appId ?? null, id, userName ?? null, message]
      store.run(sql, ...values, Math.min(time ?? now, now))
    }
  })

  return reads({
    /** The latest first. Until people can be friends, these are the caller's own. */
    getFriendsActivities(caller, { friendId, appId }) {
      const sql = `SELECT id, appId, userId, userName, message, time FROM Activity
        WHERE userId = ? AND appId = ? ORDER BY time DESC, id DESC LIMIT 50`
      const own = caller.signedIn(friendId ?? '').id
      const found = store.all<Partial<SystemLog>>(sql, own, appId ?? null)
      return found.map(row => SystemLog.create(row))
    },
  })
}
