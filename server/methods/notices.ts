import { CursorResults, MessageInfo } from '../../shared/records'
import { MessageStatus, versionNotice } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { parseJson } from '../../shared/records/json'
import { mostNewerNotices, pageLength } from '../../shared/wire/limits'
import { everyone, learners, noticeNameOf } from '../callers/caller'
import { tellSeen } from '../data/notices'
import { among } from '../store/sql'
import type { Argument, Store } from '../store/store'
import type { ServiceContext } from './context'
import { defineMethods } from './method'

/** What learners are told about each other. The wire format calls notices messages. */
export const notices = defineMethods({
  /** What came since the newest notice that the device has, and the next older page. */
  getMessageByUser: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId, cursor, newest, appId }, { newestApp, store }) {
      const own = await caller.own(userId)
      // The oldest of them: the device asks for those after them with its next page.
      const newer = `sendTime > ? ORDER BY sendTime LIMIT ${mostNewerNotices}`
      const since = cursor ? await find(store, own, appId, newer, newest) : []
      const before = cursor ? Number(cursor) : Number.MAX_SAFE_INTEGER
      const page = `sendTime < ? ORDER BY sendTime DESC LIMIT ${pageLength}`
      const older = await find(store, own, appId, page, before)
      const last = older.at(-1)
      return CursorResults.create({
        unseen: cursor ? undefined : await countUnseen(store, own, appId),
        cursor: last ? String(last.sendTime) : cursor,
        results: [...since.reverse(), ...older, ...(cursor ? [] : versionNotices(newestApp, last))],
      })
    },
  },
  setMessageStatus: {
    way: 'write',
    callers: learners,
    storesMore: false,
    run: (caller, { ids, status }, context) =>
      setStatus(context, caller.signedIn().id, status, ...among('id', ids)),
  },
  seeMessages: {
    way: 'once',
    callers: learners,
    storesMore: false,
    async run(caller, { appId, until, objectId }, { live, store }) {
      const own = caller.signedIn().id
      // A notice is about the comment, and its content names the reply.
      const isOne = objectId ? 'AND (objectId = ? OR content LIKE ?)' : ''
      const sql = `UPDATE Notice SET status = ${MessageStatus.seen} WHERE ${isUnseen} AND sendTime <= ? ${isOne} RETURNING id`
      const values = [
        own,
        appId,
        until,
        ...(objectId ? [objectId, `%"REPLY_ID":${Number(objectId)}}%`] : []),
      ]
      const seen = await store.all<{ id: Id }>(sql, ...values)
      if (seen.length) tellSeen(live, own)
      return seen.map(({ id }) => id)
    },
  },
  updateMessageChallenge: {
    way: 'write',
    callers: learners,
    storesMore: false,
    run: (caller, { coupleId = '' }, context) =>
      setStatus(context, caller.signedIn().id, MessageStatus.seen, 'objectId = ?', coupleId),
  },
  /** The service itself tells of challenges. */
  pushNotification: { way: 'read', callers: learners, run: () => 1 },
})

const isUnseen = `receiverId = ? AND appId = ? AND status = ${MessageStatus.unseen}`

async function countUnseen(store: Store, receiver: string, appId: Id | undefined) {
  const sql = `SELECT count(*) AS count FROM Notice WHERE ${isUnseen}`
  return (await store.first<{ count: number }>(sql, receiver, appId))!.count
}

async function setStatus(
  { live, store }: ServiceContext,
  receiver: string,
  status: number,
  condition: string,
  value: Argument,
) {
  const sql = `UPDATE Notice SET status = ? WHERE receiverId = ? AND ${condition}`
  const seen = await store.run(
    `${sql} AND status = ${MessageStatus.unseen}`,
    status,
    receiver,
    value,
  )
  await store.run(sql, status, receiver, value)
  if (seen) tellSeen(live, receiver)
}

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
  const sql = `SELECT Notice.id, appId, senderId, receiverId, objectId, content, kind, sendTime,
    Notice.status, account, name FROM Notice LEFT JOIN Account ON Account.id = senderId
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
