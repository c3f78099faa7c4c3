import { SystemLog } from '../src/model/records'
import { nameOf } from './caller'
import { reads, type ServiceContext } from './methods'
import { Refused } from './refused'

/** In bytes; more than the app writes, and little enough for the index that tells repeated ones. */
const longest = 2000
const mostShown = 5

/** What learners did, as their friends are to see it. */
export function activities({ people, store, rows }: ServiceContext) {
  rows.offer(SystemLog, async (caller, records) => {
    for (const { appId, message = '', time, userId, userName } of records) {
      const account = caller.signedIn(userId ?? '')
      if (Buffer.byteLength(message) > longest) {
        throw new Refused('impossible', 'This activity is too long')
      }
      // Where the text needs a name before it, that is the learner's, whatever the device wrote there.
      // No device tells of tomorrow, and a repeated request of nothing new.
      const now = Date.now()
      const sql = `INSERT INTO Activity(id, appId, userId, userName, message, time)
        VALUES(?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`
      const values = [await store.newId(), appId, account.id, userName && nameOf(account), message]
      await store.run(sql, ...values, Math.min(time ?? now, now))
    }
  })

  return reads({
    /** The latest first. */
    async getFriendsActivities(caller, { friendId = '', appId }) {
      if (!(await people.isShown(friendId, caller))) return []
      const sql = `SELECT id, appId, userId, userName, message, time FROM Activity
        WHERE userId = ? AND appId = ? ORDER BY time DESC, id DESC LIMIT ${mostShown}`
      const found = await store.all<Partial<SystemLog>>(sql, friendId, appId)
      return found.map(row => SystemLog.create(row))
    },
  })
}
