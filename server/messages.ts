import { CursorResults, MessageInfo } from '../src/model/records'
import { MessageKind } from '../src/model/records/codes'
import type { Id } from '../src/model/records/fields'
import { parseJson } from '../src/model/records/json'
import { Attempts } from './attempts'
import { type Account, type Caller, nameOf } from './caller'
import { once, reads, type ServiceContext, writes } from './methods'
import { leave } from './notices'
import { Refused } from './refused'
import { among } from './rows'

const pageSize = 10
/** The oldest of them: the device asks for those after them with its next page. */
const mostNewer = 100
/** In bytes; far more than the app writes, and little enough for the index that tells repeated ones. */
const longest = 2000
/** In a quarter of an hour, of one account. */
const mostSent = 300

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

/** What learners are told about each other. */
export function messages(context: ServiceContext) {
  const { live, store, rows } = context
  const attempts = new Attempts(store)
  live.offer('user', { isOpenTo: (userId, { account }) => userId === account?.id })

  async function send(caller: Caller, message: MessageInfo) {
    const { appId, receiverId, content = '', objectId, kind, sendTime } = message
    const account = caller.signedIn(message.senderId ?? '')
    const sender = account.id
    if (!(await store.first('SELECT 1 FROM Account WHERE id = ?', receiverId))) {
      throw new Refused('impossible', 'There is nobody with this id')
    }
    const tooLong = new Refused('impossible', 'This message is too long')
    if (content.length > longest) throw tooLong
    const said = signed(content, account)
    if (Buffer.byteLength(said + objectId) > longest) throw tooLong
    await attempts.count(`notices of ${sender}`, mostSent)
    const notice = { appId, senderId: sender, receiverId: receiverId!, objectId, kind }
    await leave(context, { ...notice, content: said, sentAt: sendTime })
  }

  rows.offer(MessageInfo, async (caller, records) => {
    for (const message of records) await send(caller, message)
  })

  /** The messages to somebody that fit a condition, the newest first. */
  async function find(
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

  return {
    ...reads({
      /** What came since the newest message that the device has, and the next older page. */
      async getMessageByUser(caller, { userId, cursor, newest, appId }) {
        const own = await caller.own(userId)
        const newer = cursor
          ? await find(own, appId, `sendTime > ? ORDER BY sendTime LIMIT ${mostNewer}`, newest)
          : []
        const before = cursor ? Number(cursor) : Number.MAX_SAFE_INTEGER
        const page = `sendTime < ? ORDER BY sendTime DESC LIMIT ${pageSize}`
        const older = await find(own, appId, page, before)
        const last = older.at(-1)
        return CursorResults.create({
          cursor: last ? String(last.sendTime) : cursor,
          results: [...newer.reverse(), ...older],
        })
      },
    }),

    ...writes({
      async setMessageStatus(caller, { ids, status }) {
        const [isOne, values] = among('id', ids)
        const sql = `UPDATE Message SET status = ? WHERE receiverId = ? AND ${isOne}`
        await store.run(sql, status, caller.signedIn().id, values)
      },
      async updateMessageChallenge(caller, { coupleId = '' }) {
        const sql = 'UPDATE Message SET status = 1 WHERE receiverId = ? AND objectId = ?'
        await store.run(sql, caller.signedIn().id, coupleId)
      },
    }),

    ...once({
      async pushNotification(caller, { senderId, receiverId, payload, gameId = '', appId }) {
        const message = MessageInfo.create({
          senderId,
          receiverId,
          appId,
          content: payload,
          objectId: gameId,
          kind: MessageKind.challenge,
          sendTime: Date.now(),
        })
        await send(caller, message)
        return 1
      },
    }),
  }
}
