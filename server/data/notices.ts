import type { Discussion } from '../../src/model/records'
import { LanguageId, MessageKind, TalkType } from '../../src/model/records/codes'
import type { Id } from '../../src/model/records/fields'
import { messagesOf } from '../../src/texts'
import { en } from '../../src/texts/en'
import { fr } from '../../src/texts/fr'
import { vi } from '../../src/texts/vi'
import { type Account, nameOf } from '../callers/caller'
import type { Push } from '../outside/push'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { Live } from './live'

const texts = { en, fr, vi }
const mostTold = 100
/** Everybody keeps the notices of a year, and so many before. */
const yearMs = 365 * 86_400_000
const mostOld = 100

interface Notice {
  readonly appId: Id | undefined
  readonly senderId: string
  readonly receiverId: string
  readonly objectId?: string
  readonly content: string
  readonly kind: number
  /** The sender's time, which only tells a repeated notice from a new one with the same text. */
  readonly sentAt: number
}

/** What carries notices to their receivers. */
export interface NoticeCarriers {
  readonly store: Store
  readonly live: Live
  /** Missing if push messages aren't configured. */
  readonly push?: Push
}

/** Puts a notice into somebody's list. */
export async function sendNotice({ live, push, store }: NoticeCarriers, notice: Notice) {
  const { receiverId, kind } = notice
  const row = { objectId: '', ...notice, sendTime: await store.nextMark(receiverId) }
  const names = Object.keys(row)
  const sql = `INSERT INTO Message(id,${names}) VALUES(?${',?'.repeat(names.length)})
    ON CONFLICT DO NOTHING`
  const isNew = await store.run(sql, await store.newId(), ...Object.values(row))
  const older = `SELECT id FROM Message WHERE receiverId = ? AND appId = ? AND sendTime < ?
    ORDER BY sendTime DESC LIMIT 100 OFFSET ${mostOld}`
  const border = Date.now() - yearMs
  await store.run(`DELETE FROM Message WHERE id IN (${older})`, receiverId, notice.appId, border)
  live.tell(`user/${receiverId}`, { kind })
  if (isNew) push?.tell(receiverId, notice.content)
}

/** Notifies those who wrote there before, each in their own language. */
export async function tellFollowers(
  context: NoticeCarriers,
  author: Account,
  written: Discussion,
  /** What this replies to. */
  comment: { parentId: Id; userId: string } | undefined,
) {
  const { appId, createdTime, id, parentId, type } = written
  const isOfApp = (comment?.parentId ?? parentId) === appId
  const isPost = type === TalkType.post
  // All learners write in the discussion of the app, so only replies concern somebody there.
  if (isPost || (isOfApp && !comment) || (await isConversation(context, parentId!))) return
  const message = !comment
    ? 'commentedOnFollowedQuestion'
    : isOfApp
      ? 'repliedToYourComment'
      : 'repliedOnFollowedQuestion'
  const kind = comment ? MessageKind.reply : MessageKind.comment
  const name = nameOf(author)
  for (const { userId, language } of await followersOf(context, parentId!, comment?.userId)) {
    if (userId === author.id) continue
    const content = {
      target: author.id,
      type: String(kind),
      message: `${name} ${texts[messagesOf(language ?? LanguageId.english)][message]}`,
      app_id: Number(appId),
      COMMENT_CARD_ID: Number(comment?.parentId ?? parentId),
      COMMENT_ID: Number(comment ? parentId : id),
      ...(comment ? { REPLY_ID: Number(id) } : { COMMENT_DATE: createdTime }),
    }
    const notice = { appId, senderId: author.id, receiverId: userId, kind, sentAt: createdTime! }
    await sendNotice(context, { ...notice, content: JSON.stringify(content) })
  }
}

/** Always in the same order, so that two transactions can't deadlock. */
async function followersOf({ store }: NoticeCarriers, parentId: Id, author = '') {
  const sql = `SELECT userId FROM Discussion WHERE parentId = ? GROUP BY userId
    ORDER BY max(createdTime) DESC LIMIT ${mostTold}`
  const found = await store.all<{ userId: string }>(sql, parentId)
  const ids = new Set([author, ...found.map(({ userId }) => userId)])
  const [isOne, values] = among('Account.id', [...ids])
  return store.all<{ userId: string; language: number | null }>(
    `SELECT Account.id AS userId, nativeLangId AS language FROM Account
      LEFT JOIN UserSetting ON UserSetting.userId = Account.id WHERE ${isOne} ORDER BY Account.id`,
    values,
  )
}

const isConversation = async ({ store }: NoticeCarriers, id: Id) =>
  (await store.first('SELECT 1 FROM Conversation WHERE id = ?', id)) !== undefined
