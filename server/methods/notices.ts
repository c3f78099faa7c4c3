import { CursorResults, MessageInfo } from '../../shared/records'
import { versionNotice } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { parseJson } from '../../shared/records/json'
import { everyone, learners, noticeNameOf } from '../callers/caller'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import { defineMethods } from './method'

const pageSize = 10
/** The oldest of them: the device asks for those after them with its next page. */
const mostNewer = 100

/** What learners are told about each other. The wire and the tables call notices messages. */
export const notices = defineMethods({
  /** What came since the newest notice that the device has, and the next older page. */
  getMessageByUser: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId, cursor, newest, appId }, { newestApp, store }) {
      const own = await caller.own(userId)
      const newer = `sendTime > ? ORDER BY sendTime LIMIT ${mostNewer}`
      const since = cursor ? await find(store, own, appId, newer, newest) : []
      const before = cursor ? Number(cursor) : Number.MAX_SAFE_INTEGER
      const page = `sendTime < ? ORDER BY sendTime DESC LIMIT ${pageSize}`
      const older = await find(store, own, appId, page, before)
      const last = older.at(-1)
      return CursorResults.create({
        cursor: last ? String(last.sendTime) : cursor,
        results: [...since.reverse(), ...older, ...(cursor ? [] : versionNotices(newestApp, last))],
      })
    },
  },
  setMessageStatus: {
    way: 'write',
    callers: learners,
    storesMore: false,
    async run(caller, { ids, status }, { store }) {
      const [isOne, values] = among('id', ids)
      const sql = `UPDATE Message SET status = ? WHERE receiverId = ? AND ${isOne}`
      await store.run(sql, status, caller.signedIn().id, values)
    },
  },
  updateMessageChallenge: {
    way: 'write',
    callers: learners,
    storesMore: false,
    async run(caller, { coupleId = '' }, { store }) {
      const sql = 'UPDATE Message SET status = 1 WHERE receiverId = ? AND objectId = ?'
      await store.run(sql, caller.signedIn().id, coupleId)
    },
  },
  /** The service itself tells of challenges. Earlier apps do so too, with a text. */
  pushNotification: { way: 'read', callers: learners, run: () => 1 },
})

/** Phone apps show this if they are older. */
function versionNotices(newestApp: string | undefined, last: MessageInfo | undefined) {
  if (!newestApp) return []
  const notice = {
    // No other notice has this id.
    id: '1',
    content: JSON.stringify({ appversion: newestApp }),
    noticeClass: versionNotice,
    // Devices ask for notices that are newer than those they have.
    sendTime: last?.sendTime ?? 0,
  }
  return [MessageInfo.create(notice)]
}

type Row = Partial<MessageInfo> & { account: string | null; name: string }

/** The notices to somebody that fit a condition. */
async function find(
  store: Store,
  receiver: string,
  appId: Id | undefined,
  condition: string,
  ...values: number[]
) {
  const sql = `SELECT Message.id, appId, senderId, receiverId, objectId, content, kind, sendTime,
    Message.status, account, name FROM Message LEFT JOIN Account ON Account.id = senderId
    WHERE receiverId = ? AND appId = ? AND ${condition}`
  const found = await store.all<Row>(sql, receiver, appId, ...values)
  return found.map(({ account, name, ...row }) => {
    const sender = account === null ? undefined : noticeNameOf({ account, name })
    return MessageInfo.create({ ...row, content: withName(row.content ?? '', sender) })
  })
}

/** A notice with what its sender is called now; with the name of then if the account was deleted. */
function withName(content: string, name: string | undefined) {
  const notice = parseJson(content) as Record<string, unknown> | undefined
  if (!name || !notice?.FRIEND_NAME || notice.FRIEND_NAME === name) return content
  return JSON.stringify({ ...notice, FRIEND_NAME: name })
}
