import { SystemLog } from '../src/model/records'
import { type Desk, reads } from './methods'
import { Refused } from './refused'

/** Far more than the app writes. */
const longest = 1000

/** What learners did, as their friends are to see it. */
export function activities({ store, rows }: Desk) {
  rows.offer(SystemLog, async (caller, records) => {
    for (const { appId, message = '', time, userId, userName } of records) {
      const { id } = caller.signedIn(userId ?? '')
      if (message.length > longest || (userName?.length ?? 0) > longest) {
        throw new Refused('impossible', 'This activity is too long')
      }
      // No device tells of tomorrow, and a repeated request of nothing new.
      const now = Date.now()
      const sql = `INSERT INTO Activity(id, appId, userId, userName, message, time)
        VALUES(?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`
      const values = [await store.newId(), appId, id, userName, message]
      await store.run(sql, ...values, Math.min(time ?? now, now))
    }
  })

  return reads({
    /** The latest first. Until people can be friends, these are the caller's own. */
    async getFriendsActivities(caller, { friendId, appId }) {
      const sql = `SELECT id, appId, userId, userName, message, time FROM Activity
        WHERE userId = ? AND appId = ? ORDER BY time DESC, id DESC LIMIT 50`
      const own = caller.signedIn(friendId ?? '').id
      const found = await store.all<Partial<SystemLog>>(sql, own, appId)
      return found.map(row => SystemLog.create(row))
    },
  })
}
