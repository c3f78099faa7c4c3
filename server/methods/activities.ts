import { SystemLog } from '../../shared/records'
import { Refused } from '../basics/refused'
import { type Caller, everyone, nameOf, shownName } from '../callers/caller'
import type { ServiceContext } from './context'
import { defineMethods } from './method'

/** In bytes; more than the app writes, and little enough for the index that tells repeated ones. */
const longest = 2000
const mostShown = 5

/** What learners did, as friends see it. */
export const activities = defineMethods({
  /** The latest first. */
  getFriendsActivities: {
    way: 'read',
    callers: everyone,
    async run(caller, { friendId = '', appId }, { people, store }) {
      if (!(await people.isShown(friendId, caller))) return []
      const sql = `SELECT Activity.id, appId, userId, message, time,
        CASE WHEN userName <> '' THEN ${shownName} END AS userName
        FROM Activity JOIN Account ON Account.id = userId
        WHERE userId = ? AND appId = ? ORDER BY time DESC, Activity.id DESC LIMIT ${mostShown}`
      const found = await store.all<Partial<SystemLog>>(sql, friendId, appId)
      return found.map(row => SystemLog.create(row))
    },
  },
})

export async function saveActivities(
  caller: Caller,
  records: readonly SystemLog[],
  { store }: Pick<ServiceContext, 'store'>,
) {
  for (const { appId, message = '', time, userId, userName } of records) {
    const account = caller.signedIn(userId ?? '')
    if (Buffer.byteLength(message) > longest) {
      throw new Refused('impossible', 'This activity is too long')
    }
    // Some texts have a name before them: that is always the account's, as it is called when it is read.
    // A time in the future counts as now; a repeated entry is ignored.
    const now = Date.now()
    const sql = `INSERT INTO Activity(id, appId, userId, userName, message, time)
      VALUES(?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`
    const values = [await store.newId(), appId, account.id, userName && nameOf(account), message]
    await store.run(sql, ...values, Math.min(time ?? now, now))
    const older = `SELECT id FROM Activity WHERE userId = ? AND appId = ?
      ORDER BY time DESC, id DESC LIMIT 500 OFFSET ${mostShown}`
    await store.run(`DELETE FROM Activity WHERE id IN (${older})`, account.id, appId)
  }
}
