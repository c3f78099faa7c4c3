import { setTimeout } from 'node:timers/promises'
import { type NoticeName, noticeEvents } from '../../src/model/people/notices'
import type { Discussion } from '../../src/model/records'
import { LanguageId, MessageKind, TalkType } from '../../src/model/records/codes'
import type { Id } from '../../src/model/records/fields'
import { isolated, messagesOf } from '../../src/texts'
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
/** A message that follows an unseen one so soon belongs to the same burst. */
const burstMs = 10 * 60_000
/** Whoever has the app open and is reading confirms it within this time. */
const readingMs = 5000

/** What carries notices to their receivers. */
export interface NoticeCarriers {
  readonly store: Store
  readonly live: Live
  /** Missing if push messages aren't configured. */
  readonly push?: Push
}

/** Who did something, and whom it concerns. */
interface Delivery {
  readonly sender: Account
  /** The sender is left out. */
  readonly receivers: readonly string[]
  readonly appId: Id | undefined
  /** Tells a repeated notice from a new one about the same. */
  readonly time: number
}

interface News {
  readonly event: NoticeName
  /** The id of what a tap on the notice opens. */
  readonly objectId?: string
  /** More for the app that opens it. */
  readonly details?: Readonly<Record<string, unknown>>
}

/**
 * Tells learners what somebody did, in their lists and on their phones. Apps say it in their own language; `message`
 * is for phones and earlier apps, in the language of the receiver's settings.
 */
export async function notify(
  carriers: NoticeCarriers,
  delivery: Delivery,
  newsFor: (receiverId: string) => News,
) {
  const { appId, sender, time: sentAt } = delivery
  const name = nameOf(sender)
  for (const { id: receiverId, language } of await receiversOf(carriers, delivery)) {
    const { details, event, objectId = '' } = newsFor(receiverId)
    const { kind, text, type } = noticeEvents[event]
    const message = `${isolated(name)} ${texts[messagesOf(language ?? LanguageId.english)][text]}`
    const content = { target: sender.id, type, message, app_id: Number(appId), event }
    const notice = {
      ...{ appId, kind, objectId, receiverId, senderId: sender.id, sentAt },
      content: JSON.stringify({ ...content, FRIEND_NAME: name, ...details }),
    }
    const isNews = await leave(carriers, notice)
    carriers.live.tell(`user/${receiverId}`, { kind })
    if (isNews) carriers.push?.tell(receiverId, message, end => isUnseen(carriers, notice, end))
  }
}

/** Always in the same order, so that two transactions can't deadlock. */
async function receiversOf({ store }: NoticeCarriers, { receivers, sender }: Delivery) {
  const [isOne, values] = among('Account.id', receivers)
  return store.all<{ id: string; language: number | null }>(
    `SELECT Account.id, nativeLangId AS language FROM Account
      LEFT JOIN UserSetting ON UserSetting.userId = Account.id
      WHERE ${isOne} AND Account.id <> ? ORDER BY Account.id`,
    values,
    sender.id,
  )
}

interface Notice {
  readonly appId: Id | undefined
  readonly senderId: string
  readonly receiverId: string
  readonly objectId: string
  readonly content: string
  readonly kind: number
  readonly sentAt: number
}

/**
 * Puts a notice into the receiver's list. Returns whether it is news for them, and not a repeated one or the next in
 * a burst of messages.
 */
async function leave({ store }: NoticeCarriers, notice: Notice): Promise<boolean> {
  const sendTime = await store.nextMark(notice.receiverId)
  const earlier = notice.kind === MessageKind.chat ? await takeEarlier(store, notice) : undefined
  const isBurst = earlier?.status === 0 && sendTime - earlier.sendTime < burstMs
  const row = { id: await store.newId(), ...notice, sendTime }
  if (isBurst) row.sentAt = earlier.sentAt
  const names = Object.keys(row)
  const sql = `INSERT INTO Message(${names}) VALUES(${names.map(() => '?')}) ON CONFLICT DO NOTHING`
  const isNew = (await store.run(sql, ...Object.values(row))) > 0
  await forgetOld(store, notice)
  return isNew && !isBurst
}

async function forgetOld(store: Store, { appId, receiverId }: Notice) {
  const older = `SELECT id FROM Message WHERE receiverId = ? AND appId = ? AND sendTime < ?
    ORDER BY sendTime DESC LIMIT 100 OFFSET ${mostOld}`
  const border = Date.now() - yearMs
  await store.run(`DELETE FROM Message WHERE id IN (${older})`, receiverId, appId, border)
}

/**
 * Each conversation has one notice, which the next message replaces. It gets a new id, so that a late "seen" for the
 * earlier message doesn't hide it.
 */
async function takeEarlier(store: Store, { kind, objectId, receiverId, senderId }: Notice) {
  const sql = `DELETE FROM Message WHERE receiverId = ? AND senderId = ? AND kind = ? AND objectId = ?
    RETURNING status, sendTime, sentAt`
  return store.first<{ status: number; sendTime: number; sentAt: number }>(
    sql,
    ...[receiverId, senderId, kind, objectId],
  )
}

/** Whether phones should tell it. Whoever has the app open may be reading it right now. */
async function isUnseen(
  { live, store }: NoticeCarriers,
  { receiverId, senderId, sentAt }: Notice,
  signal: AbortSignal,
) {
  if (!(await live.presence.of(receiverId)).isOnline) return true
  await setTimeout(readingMs, undefined, { signal })
  const sql =
    'SELECT 1 FROM Message WHERE receiverId = ? AND senderId = ? AND sentAt = ? AND status = 0'
  return (await store.first(sql, receiverId, senderId, sentAt)) !== undefined
}

/** Tells those who wrote there before of a comment or a reply. */
export async function tellFollowers(
  carriers: NoticeCarriers,
  sender: Account,
  { appId, createdTime, id, parentId, type }: Discussion,
  /** What this replies to. */
  comment: { parentId: Id; userId: string } | undefined,
) {
  const isOfApp = (comment?.parentId ?? parentId) === appId
  // All learners write in the discussion of the app, so only replies concern somebody there.
  if (type === TalkType.post || (isOfApp && !comment)) return
  const followers = await followersOf(carriers, parentId!)
  const delivery = { sender, appId, time: createdTime! }
  if (!comment) {
    const [COMMENT_CARD_ID, COMMENT_ID] = [Number(parentId), Number(id)]
    const details = { COMMENT_CARD_ID, COMMENT_ID, COMMENT_DATE: createdTime }
    return notify(carriers, { ...delivery, receivers: followers }, () => ({
      event: 'comment',
      details,
    }))
  }
  const [COMMENT_CARD_ID, COMMENT_ID] = [Number(comment.parentId), Number(parentId)]
  const details = { COMMENT_CARD_ID, COMMENT_ID, REPLY_ID: Number(id) }
  // The others have only replied to the same comment.
  await notify(carriers, { ...delivery, receivers: [comment.userId, ...followers] }, receiver => ({
    event: isOfApp && receiver === comment.userId ? 'replyToYou' : 'reply',
    details,
  }))
}

async function followersOf({ store }: NoticeCarriers, parentId: Id) {
  const sql = `SELECT userId FROM Discussion WHERE parentId = ? GROUP BY userId
    ORDER BY max(createdTime) DESC LIMIT ${mostTold}`
  return (await store.all<{ userId: string }>(sql, parentId)).map(({ userId }) => userId)
}
