import { type NoticeName, noticeEvents } from '../../../shared/people/notices'
import { MessageInfo } from '../../../shared/records'
import { MessageKind, MessageStatus } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { parseJson } from '../../../shared/records/json'
import { isolated, text } from '../../../shared/texts'
import { mostNewerNotices, pageLength } from '../../../shared/wire/limits'
import { ownAppId, perEdition } from '../../core/edition'
import { fire } from '../../core/events'
import { isLoggedIn, perSession, session, userId } from '../../core/session'
import { setUnreadCount } from '../../core/unread'
import { isPhoneApp } from '../../device/platform'
import { ask } from '../../remote'
import { listen } from '../../remote/live'
import { Listing } from '../sync/listing'
import {
  isVersionNotice,
  rememberSeenVersion,
  withSeenVersion,
  withVersionNotice,
} from './version-notice'

/** With this cursor, the response contains only newer notices. */
const noOlder = '0'

/** What others did that concerns the learner, the latest first. */
export const notices = perEdition(() => {
  // Guests only get the notice of a newer phone app. Browsers load new versions by themselves.
  const receiver = isLoggedIn() || isPhoneApp() ? userId() : undefined
  const edition = ownAppId()
  const older = unseenOlder()
  const askFor = async (cursor: string | undefined, newest: number) => {
    const asked = { userId: receiver, cursor, newest, appId: edition }
    const { result } = await ask('getMessageByUser', asked)
    const items = (result?.results ?? []) as MessageInfo[]
    if (!cursor) noteOlder(older, items, result?.unseen)
    return { items: (await withSeenVersion(items)).map(asMarked), cursor: result?.cursor }
  }
  const list: Listing<MessageInfo, string> = new Listing({
    idOf: ({ id }) => id,
    load: async cursor => {
      if (!receiver) return { items: [] }
      // Each page also contains the notices that arrived since the last request.
      const page = await askFor(cursor, newestOf(list.items))
      const { items } = page
      return { items, next: items.length ? page.cursor : undefined, mark: newestOf(items) }
    },
    async loadChanges(since) {
      // Includes the latest page again, since notices may have been read on another device.
      const { items } = await askFor(undefined, since)
      const news = [...items]
      // What they were about was deleted.
      const here = new Set(items.map(({ id }) => id))
      const last = items.length < pageLength ? -1 : older.before
      const gone = list.items.filter(
        one => one.sendTime >= last && !here.has(one.id) && !isVersionNotice(one),
      )
      // If this page doesn't reach back to `since`, the notices in between are fetched, the oldest first.
      let mark = items.every(({ sendTime }) => sendTime > since) ? since : undefined
      while (mark !== undefined) {
        const more: MessageInfo[] = (await askFor(noOlder, mark)).items
        news.push(...more)
        mark = more.length < mostNewerNotices ? undefined : newestOf(more)
      }
      return {
        items: news,
        gone: gone.map(({ id }) => id),
        mark: Math.max(since, newestOf(news)),
      }
    },
    timeOf: ({ sendTime }) => sendTime,
    arrange: notices => withVersionNotice(withoutEarlier(notices)),
  })
  return list
}, ownAppId)

/** The notices that the learner hasn't seen and the latest page doesn't contain. */
interface UnseenOlder {
  count: number
  /** The time of the page's last notice. */
  before: number
  /** Up to here, the learner has looked at the list. */
  seenUntil: number
}

const unseenOlder = perEdition<UnseenOlder>(
  () => ({ count: 0, before: 0, seenUntil: -1 }),
  ownAppId,
)

const isUnseen = ({ status }: MessageInfo) => status === MessageStatus.unseen

function noteOlder(older: UnseenOlder, page: readonly MessageInfo[], all = 0) {
  const own = page.filter(notice => !isVersionNotice(notice))
  older.before = own.at(-1)?.sendTime ?? 0
  // Another device may show some while the service counts.
  older.count = Math.max(0, all - own.filter(isUnseen).length)
}

/** The next notice of the same sender about the same thing replaces the earlier one, which may still be in the list. */
function withoutEarlier(latestFirst: readonly MessageInfo[]) {
  const known = new Set<string>()
  return latestFirst.filter(({ kind, objectId, senderId }) => {
    const about = [kind, senderId, objectId].join()
    return !objectId || (!known.has(about) && known.add(about))
  })
}

/**
 * What a notice tells, in the learner's language, or the text of a newer service whose event this app doesn't know.
 * Returns nothing if the notice can't be read.
 */
export function noticeText({ content = '' }: MessageInfo): string | undefined {
  const { event, FRIEND_NAME, message } = (parseJson(content) ?? {}) as Record<string, unknown>
  const known = noticeEvents[event as NoticeName]
  if (known && FRIEND_NAME) return `${isolated(String(FRIEND_NAME))} ${text(known.text)}`
  return typeof message === 'string' ? message : undefined
}

const newestOf = (notices: readonly MessageInfo[]) =>
  Math.max(-1, ...notices.filter(one => !isVersionNotice(one)).map(({ sendTime }) => sendTime))

/** What the learner has seen or opened. A list that is loaded at the same time may not know it yet. */
const marked = perSession(() => new Map<Id, number>())

const asMarked = (notice: MessageInfo) =>
  MessageInfo.copy(notice, { status: Math.max(notice.status, marked().get(notice.id!) ?? 0) })

/** Marks notices as seen or opened. If this fails, it isn't repeated. */
export async function markNotices(items: readonly MessageInfo[], status: number) {
  const list = notices()
  const ids = items.filter(notice => !isVersionNotice(notice)).map(({ id }) => id!)
  for (const id of ids) marked().set(id, status)
  for (const notice of items) list.put(MessageInfo.copy(notice, { status }))
  for (const notice of items.filter(isVersionNotice)) await rememberSeenVersion(notice)
  if (ids.length) await ask('setMessageStatus', { ids, status }).catch(console.warn)
}

/**
 * The ids of the conversations and comments that are open, of the objects that they are about, and of the replies in
 * sight. One may be open in a tab and in a panel above it.
 */
const open = perSession(() => new Map<AbortSignal, Id>())

/** While the learner is reading something, notices about it are marked as seen immediately. */
export function seeNoticesAbout(id: Id, signal: AbortSignal) {
  read(id, signal)
  void seeOlderNotices(id)
}

/** The replies of whose notices the service was told. */
const repliesSeen = perSession(() => new Set<Id>())

/** The same for a reply that is shown below its comment. */
export function seeReply(id: Id, signal: AbortSignal) {
  read(id, signal)
  const seen = repliesSeen()
  if (seen.has(id)) return
  seen.add(id)
  void seeOlderNotices(id)
}

function read(id: Id, signal: AbortSignal) {
  const ids = open()
  ids.set(signal, id)
  signal.addEventListener('abort', () => ids.delete(signal))
  globalThis.document?.addEventListener('visibilitychange', countUnread, { signal })
  countUnread()
}

const tellsOf = ({ content = '', kind }: MessageInfo, ids: ReadonlySet<Id>) => {
  const details = (parseJson(content) ?? {}) as Record<string, unknown>
  // The discussion of a card may show its comment far above, and not all replies to it.
  const place = kind === MessageKind.reply ? 'REPLY_ID' : 'COMMENT_CARD_ID'
  return ['CONVERSATION_ID', 'COMMENT_ID', place].some(key => ids.has(String(details[key])))
}

function countUnread() {
  const read = new Set(open().values())
  // Nobody reads a page in the background.
  const isRead = (notice: MessageInfo) => !globalThis.document?.hidden && tellsOf(notice, read)
  const seen = notices().items.filter(notice => isUnseen(notice) && isRead(notice))
  if (seen.length) void markNotices(seen, MessageStatus.seen)
  const left = notices().items.filter(isUnseen)
  const older = unseenOlder()
  const latest = left.filter(({ sendTime }) => sendTime >= older.before)
  setUnreadCount(latest.length + (isLookedAt(older) ? 0 : older.count))
}

const isLookedAt = ({ before, seenUntil }: UnseenOlder) => seenUntil >= before

/**
 * Marks notices as seen that the latest page doesn't contain: all of them once the learner has looked at the list, or
 * those about one thing. Returns their ids. If this fails, the next look repeats it.
 */
export async function seeOlderNotices(about?: Id): Promise<readonly Id[]> {
  const older = unseenOlder()
  if (!older.count || isLookedAt(older)) return []
  const until = newestOf(notices().items)
  if (!about) older.seenUntil = until
  try {
    const asked = { appId: ownAppId(), until, objectId: about }
    return (await ask('seeMessages', asked)).result
  } catch (error) {
    console.warn(error)
    if (!about) older.seenUntil = -1
    return []
  }
}

/**
 * Receives new notices while the learner is signed in. The open connection also shows them to friends
 * as online.
 */
export function hearNotices() {
  if (!isLoggedIn()) {
    if (isPhoneApp()) countNotices().catch(console.warn)
    return
  }
  const hear = (news?: unknown) => {
    // Otherwise the learner has only seen some, perhaps on another device.
    if (!(news as { seen?: boolean } | undefined)?.seen) fire('NoticeEvent')
    return countNotices()
  }
  listen(`user/${userId()}`, hear, session().signal)
}

/** Reloads the notices and their count. Calls during a running request are combined. */
export async function countNotices() {
  const { signal } = session()
  const list = notices()
  await list.catchUp()
  if (!signal.aborted) countUnread()
}

/** Marks the notice about a challenge as finished. */
export async function finishChallenge(coupleId: string): Promise<void> {
  const list = notices()
  await ask('updateMessageChallenge', { coupleId })
  for (const notice of list.items) {
    if (notice.objectId === coupleId)
      list.put(MessageInfo.copy(notice, { status: MessageStatus.seen }))
  }
  countUnread()
}
