import { CursorResults, MessageInfo } from '../../src/model/records'
import { MessageKind, versionNotice } from '../../src/model/records/codes'
import type { Id } from '../../src/model/records/fields'
import { parseJson } from '../../src/model/records/json'
import { Refused } from '../basics/refused'
import { type Account, type Caller, everyone, learners, nameOf } from '../callers/caller'
import { sendNotice } from '../data/notices'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { ServiceContext } from './context'
import { defineMethods } from './method'

const pageSize = 10
/** The oldest of them: the device asks for those after them with its next page. */
const mostNewer = 100
/** In bytes; far more than the app writes, and little enough for the index that tells repeated ones. */
const longest = 2000
/** In a quarter of an hour, of one account. */
const mostSent = 300

/** What learners are told about each other. */
export const messages = defineMethods({
  /** What came since the newest message that the device has, and the next older page. */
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
  pushNotification: {
    way: 'once',
    callers: learners,
    storesMore: true,
    async run(caller, { senderId, receiverId, payload, gameId = '', appId }, context) {
      const message = MessageInfo.create({
        senderId,
        receiverId,
        appId,
        content: payload,
        objectId: gameId,
        kind: MessageKind.challenge,
        sendTime: Date.now(),
      })
      await saveMessages(caller, [message], context)
      return 1
    },
  },
})

/** Phone apps show this if they are older. */
function versionNotices(newestApp: string | undefined, last: MessageInfo | undefined) {
  if (!newestApp) return []
  const notice = {
    // No other message has this id.
    id: '1',
    content: JSON.stringify({ appversion: newestApp }),
    noticeClass: versionNotice,
    // Devices ask for messages that are newer than those they have.
    sendTime: last?.sendTime ?? 0,
  }
  return [MessageInfo.create(notice)]
}

type Sending = Pick<ServiceContext, 'attempts' | 'live' | 'push' | 'store'>

/** Sends them to their receivers. */
export async function saveMessages(
  caller: Caller,
  records: readonly MessageInfo[],
  context: Sending,
) {
  for (const message of records) await send(caller, message, context)
}

async function send(caller: Caller, message: MessageInfo, context: Sending) {
  const { appId, receiverId, content = '', objectId, kind, sendTime } = message
  const account = caller.signedIn(message.senderId ?? '')
  const sender = account.id
  if (!(await context.store.first('SELECT 1 FROM Account WHERE id = ?', receiverId))) {
    throw new Refused('impossible', 'There is nobody with this id')
  }
  const tooLong = new Refused('impossible', 'This message is too long')
  if (content.length > longest) throw tooLong
  const said = signed(content, account)
  if (Buffer.byteLength(said + objectId) > longest) throw tooLong
  await context.attempts.count(`notices of ${sender}`, mostSent)
  const notice = { appId, senderId: sender, receiverId: receiverId!, objectId, kind }
  await sendNotice(context, { ...notice, content: said, sentAt: sendTime })
}

/** Makes sure that a notice begins with its sender's name and links to the sender's profile. */
function signed(content: string, account: Account) {
  const notice = parseJson(content) as Record<string, unknown> | null | undefined
  if (typeof notice?.message !== 'string') return content
  const { id } = account
  const sender = nameOf(account)
  const { FRIEND_ID: friendId = id, message } = notice
  if (message.startsWith(`${sender} `) && friendId === id) return content
  const own = { message: `${sender}: ${message}`, FRIEND_ID: id, FRIEND_NAME: sender }
  return JSON.stringify({ ...notice, ...own })
}

/** The messages to somebody that fit a condition. */
async function find(
  store: Store,
  receiver: string,
  appId: Id | undefined,
  condition: string,
  ...values: number[]
) {
  const sql = `SELECT id, appId, senderId, receiverId, objectId, content, kind, sendTime, status
    FROM Message WHERE receiverId = ? AND appId = ? AND ${condition}`
  const found = await store.all<Partial<MessageInfo>>(sql, receiver, appId, ...values)
  return found.map(row => MessageInfo.create(row))
}
