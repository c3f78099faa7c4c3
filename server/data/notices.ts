import { setTimeout } from 'node:timers/promises'
import { dayMs } from '../../shared/basics/day'
import { mostOpponents } from '../../shared/learning/challenges'
import { type NoticeName, noticeEvents } from '../../shared/people/notices'
import type { Discussion } from '../../shared/records'
import { LanguageId, MessageKind, MessageStatus, TalkType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { isolated, messagesOf } from '../../shared/texts'
import { allMessages } from '../../shared/texts/all'
import { type Account, noticeNameOf } from '../callers/caller'
import { type RateLimits, tooMany } from '../callers/rate-limits'
import type { Push } from '../outside/push'
import { noteFiles } from '../store/file-places'
import { among } from '../store/sql'
import { isClockSteady } from '../store/steady-clock'
import type { Store } from '../store/store'
import type { Live } from './live'
import type { Outbox } from './outbox'
import type { People } from './people'

const mostTold = 100
/** Everybody keeps the notices of a year, and so many before. */
const yearMs = 365 * dayMs
const mostOld = 100
/** A message that follows an unseen one so soon belongs to the same burst. */
const burstMs = 10 * 60_000
/** Whoever has the app open and is reading confirms it within this time. */
const readingMs = 5000
/** So many whom somebody doesn't know may turn to them before their phones stay silent for a while. */
const mostRinging = { most: 10, periodMs: 3_600_000 }
/** Learners to whom somebody may turn at once without being their friend: as many as a challenge has opponents. */
const mostStrangers = { most: mostOpponents, periodMs: 3_600_000 }

/** What carries notices to their receivers. */
export interface NoticeCarriers {
  readonly store: Store
  readonly rateLimits: RateLimits
  readonly people: People
  readonly live: Live
  readonly outbox: Outbox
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

interface NoticeContent {
  readonly event: NoticeName
  /** The id of what a tap on the notice opens. */
  readonly objectId?: string
  /** More for the app that opens it. */
  readonly details?: Readonly<Record<string, unknown>>
}

/** A delivery as the outbox stores it. */
interface StoredDelivery {
  readonly senderId: string
  /** The sender's name; empty if there is none to be told. */
  readonly name: string
  readonly appId: Id | undefined
  readonly sentAt: number
  readonly contents: Readonly<Record<string, NoticeContent>>
}

/**
 * Tells learners what somebody did, in their lists and on their phones, soon after the transaction of what was done.
 */
export async function notify(
  { outbox }: Pick<NoticeCarriers, 'outbox'>,
  { appId, receivers, sender, time }: Delivery,
  contentFor: (receiverId: string) => NoticeContent,
) {
  const others = receivers.filter(id => id !== sender.id)
  if (!others.length) return
  const delivery: StoredDelivery = {
    ...{ appId, senderId: sender.id, name: noticeNameOf(sender), sentAt: time },
    contents: Object.fromEntries(others.map(id => [id, contentFor(id)])),
  }
  await outbox.add(JSON.stringify(delivery))
}

/** An entry that was deleted. */
interface Deleted {
  readonly id: Id
  readonly parentId: Id
  readonly userId: string
  readonly repliers: readonly string[]
}

/**
 * Takes back the notices about an entry and the replies to it. Call this in the transaction that deletes it, as long as
 * these are there.
 */
export async function takeBack(
  { store, outbox }: Pick<NoticeCarriers, 'store' | 'outbox'>,
  { id, parentId, userId }: Discussion,
) {
  const sql = 'SELECT DISTINCT userId FROM Discussion WHERE parentId = ?'
  const repliers = (await store.all<{ userId: string }>(sql, id)).map(({ userId }) => userId)
  const deleted: Deleted = { id: id!, parentId: parentId!, userId, repliers }
  // The outbox keeps the order, so this comes after the notice itself.
  await outbox.add(JSON.stringify({ deleted }))
}

async function forgetDeleted({ live, store }: NoticeCarriers, deleted: Deleted) {
  const { id, parentId, repliers, userId } = deleted
  const { chat, comment, reply } = MessageKind
  const [isReplier, senders] = among('senderId', repliers)
  // One notice may stand for several entries.
  const found = await store.all<{ receiverId: string }>(
    `DELETE FROM Notice WHERE ${isReplier} AND objectId = ? AND kind = ${reply}
      OR senderId = ? AND objectId = ? AND kind IN (${[chat, comment, reply]}) AND NOT EXISTS (
        SELECT 1 FROM Discussion WHERE parentId = objectId AND userId = senderId AND createdTime >= sentAt)
      RETURNING receiverId`,
    ...[senders, id, userId, parentId],
  )
  for (const receiver of new Set(found.map(({ receiverId }) => receiverId))) {
    tellSeen(live, receiver)
  }
}

/** The receiver's devices count again. */
export const tellSeen = (live: Live, receiver: string) =>
  live.publish(`user/${receiver}`, { seen: true })

/**
 * Delivers a notice from the outbox. Apps show it in their own language. Its `message`, in the language of the
 * receiver's settings, is for phones, and for apps that don't know the event.
 */
export async function deliver(carriers: NoticeCarriers, stored: string) {
  const delivery = JSON.parse(stored) as StoredDelivery | { deleted: Deleted }
  if ('deleted' in delivery) return forgetDeleted(carriers, delivery.deleted)
  const { appId, contents, name, senderId, sentAt } = delivery
  const ids = Object.keys(contents)
  const friends = await carriers.people.whoKnow(senderId, ids)
  for (const { id: receiverId, language } of await receiversOf(carriers, ids)) {
    const { details, event, objectId = '' } = contents[receiverId]!
    const { kind, text, type } = noticeEvents[event]
    const messages = allMessages[messagesOf(language ?? LanguageId.english)]
    const shown = name || messages.aLearner
    const message = `${isolated(shown)} ${messages[text]}`
    const content = { target: senderId, type, message, app_id: Number(appId), event }
    const notice = {
      ...{ appId, kind, objectId, receiverId, senderId, sentAt },
      content: JSON.stringify({ ...content, FRIEND_NAME: shown, ...details }),
    }
    const ringing = await addToList(carriers, notice, friends.has(receiverId))
    carriers.live.publish(`user/${receiverId}`, { kind })
    if (ringing) carriers.push?.tell(receiverId, message, end => isUnseen(carriers, ringing, end))
  }
}

/**
 * Call this before somebody turns to others, with a friend request or the like. Whoever does that to many strangers
 * has to wait: these have neither added the sender as a friend nor played with them.
 */
export async function limitStrangers(
  { rateLimits, people }: NoticeCarriers,
  senderId: string,
  receivers: readonly string[],
) {
  const friends = await people.whoKnow(senderId, receivers)
  const players = await people.whoPlayedWith(senderId, receivers)
  const strangers = receivers.filter(id => !friends.has(id) && !players.has(id))
  if (!strangers.length) return
  // Where there is room for one, all of a challenge may come.
  const waitMs = await rateLimits.add(
    { name: `strangers of ${senderId}`, ...mostStrangers },
    strangers.length,
  )
  if (waitMs > 0) throw tooMany(waitMs)
}

async function receiversOf({ store }: NoticeCarriers, ids: readonly string[]) {
  const [isOne, values] = among('Account.id', ids)
  return store.all<{ id: string; language: number | null }>(
    `SELECT Account.id, nativeLangId AS language FROM Account
      LEFT JOIN UserSetting ON UserSetting.userId = Account.id WHERE ${isOne} ORDER BY Account.id`,
    values,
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
 * Puts a notice into the receiver's list. Returns it as it stands there if it is news for their phone: not a repeated
 * one or the next in a burst. Whom the receiver doesn't know can ring it only once, until the receiver has looked.
 */
async function addToList(
  carriers: NoticeCarriers,
  notice: Notice,
  isFromFriend: boolean,
): Promise<Notice | undefined> {
  const { store } = carriers
  // Not the receiver's own clock, which is taken while they save something long.
  const sendTime = await store.nextMark(`notices ${notice.receiverId}`)
  const isSilent = !isFromFriend && !(await mayRing(carriers, notice))
  const earlier = await takeEarlier(store, notice)
  const unseen = earlier?.status === MessageStatus.unseen ? earlier : undefined
  const isBurst = unseen !== undefined && sendTime - unseen.sendTime < burstMs
  const row = { id: await store.newId(), ...notice, sendTime }
  // It stands for all that is unseen, of which the latest may be deleted. Two processes can tell them in any order.
  if (unseen) row.sentAt = Math.min(unseen.sentAt, notice.sentAt)
  const names = Object.keys(row)
  const sql = `INSERT INTO Notice(${names}) VALUES(${names.map(() => '?')}) ON CONFLICT DO NOTHING`
  const isNew = (await store.run(sql, ...Object.values(row))) > 0
  if (isNew) await noteFiles(store, 'Notice', [[row.id, row.content]])
  await forgetOld(store, notice)
  return isNew && !isBurst && !isSilent ? row : undefined
}

async function mayRing({ rateLimits, push, store }: NoticeCarriers, notice: Notice) {
  if (!push) return false
  const { receiverId, senderId } = notice
  const unseen = `SELECT 1 FROM Notice WHERE senderId = ? AND receiverId = ? AND status = ${MessageStatus.unseen}`
  if (await store.first(unseen, senderId, receiverId)) return false
  const limit = { name: `strangers at ${receiverId}`, ...mostRinging }
  if ((await rateLimits.recent(limit)) >= limit.most) return false
  await rateLimits.add(limit)
  return true
}

async function forgetOld(store: Store, { appId, receiverId }: Notice) {
  if (!(await isClockSteady(store))) return
  const older = `SELECT id FROM Notice WHERE receiverId = ? AND appId = ? AND sendTime < ?
    ORDER BY sendTime DESC LIMIT 100 OFFSET ${mostOld}`
  const border = Date.now() - yearMs
  await store.run(`DELETE FROM Notice WHERE id IN (${older})`, receiverId, appId, border)
}

/**
 * There is one notice of each sender about each thing, such as a conversation, which the next one replaces. It gets a
 * new id, so that a late "seen" for the earlier one doesn't hide it.
 */
async function takeEarlier(store: Store, { kind, objectId, receiverId, senderId }: Notice) {
  const sql = `DELETE FROM Notice WHERE receiverId = ? AND senderId = ? AND kind = ? AND objectId = ?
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
  const sql = `SELECT 1 FROM Notice
    WHERE receiverId = ? AND senderId = ? AND sentAt = ? AND status = ${MessageStatus.unseen}`
  return (await store.first(sql, receiverId, senderId, sentAt)) !== undefined
}

/** Learners' own cards have ids that no number of JSON holds exactly. */
const inJson = (id: Id) => (Number.isSafeInteger(Number(id)) ? Number(id) : id)

/** Tells those who wrote there before of a comment or a reply, and the teachers of an own card of questions about it. */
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
    const teachers = type === TalkType.card ? await teachersOf(carriers, parentId!, sender.id) : []
    const [COMMENT_CARD_ID, COMMENT_ID] = [inJson(parentId!), Number(id)]
    const details = { COMMENT_CARD_ID, COMMENT_ID, COMMENT_DATE: createdTime }
    return notify(
      carriers,
      { ...delivery, receivers: [...new Set([...followers, ...teachers])] },
      () => ({
        event: 'comment',
        objectId: parentId,
        details,
      }),
    )
  }
  const [COMMENT_CARD_ID, COMMENT_ID] = [inJson(comment.parentId), Number(parentId)]
  const details = { COMMENT_CARD_ID, COMMENT_ID, REPLY_ID: Number(id) }
  // The others have only replied to the same comment.
  await notify(carriers, { ...delivery, receivers: [comment.userId, ...followers] }, receiver => ({
    event: isOfApp && receiver === comment.userId ? 'replyToYou' : 'reply',
    objectId: parentId,
    details,
  }))
}

/**
 * Who has written a card, and who has shared the set from which the asking learner has it: another teacher may have taken
 * the card over and adapted it.
 */
async function teachersOf({ store }: NoticeCarriers, cardId: Id, askerId: string) {
  const sql = `SELECT userId FROM Card WHERE id = ?
    UNION SELECT Topic.userId FROM Card
      JOIN CardSetCopy AS own ON own.userId = Card.userId AND own.topicId = Card.parentId
      JOIN CardSetCopy AS shared ON shared.userId = '' AND shared.topicId = own.setId
      JOIN Topic ON Topic.id = shared.setId
      WHERE Card.userId = ? AND Card.originId = ?`
  const found = await store.all<{ userId: string }>(sql, cardId, askerId, cardId)
  return found.map(({ userId }) => userId)
}

async function followersOf({ store }: NoticeCarriers, parentId: Id) {
  const sql = `SELECT userId FROM Discussion WHERE parentId = ? GROUP BY userId
    ORDER BY max(createdTime) DESC LIMIT ${mostTold}`
  return (await store.all<{ userId: string }>(sql, parentId)).map(({ userId }) => userId)
}
