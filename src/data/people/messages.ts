import { ownAppId, perEdition } from '../../core/edition'
import { isLoggedIn, perSession, session, userId } from '../../core/session'
import { setUnreadCount } from '../../core/unread'
import { isNewerVersion } from '../../model/basics/versions'
import { AppConstants } from '../../model/edition'
import { MessageInfo } from '../../model/records'
import { versionNotice } from '../../model/records/codes'
import type { Id } from '../../model/records/fields'
import { parseJson } from '../../model/records/json'
import { ask } from '../../remote'
import { listen } from '../../remote/live'
import { Listing } from '../sync/listing'

/** With this cursor, the response contains only newer messages. */
const noOlder = '0'
/** The maximum number of newer messages in a response. */
const mostNewer = 100

/** The learner's messages and notifications, the latest first. */
export const inbox = perEdition(() => {
  const learner = isLoggedIn() ? userId() : undefined
  const edition = ownAppId()
  const askFor = async (cursor: string | undefined, newest: number) => {
    const asked = { userId: learner, cursor, newest, appId: edition }
    const { result } = await ask('getMessageByUser', asked)
    return { items: (result?.results ?? []) as MessageInfo[], cursor: result?.cursor }
  }
  const list: Listing<MessageInfo, string> = new Listing({
    idOf: ({ id }) => id,
    load: async cursor => {
      if (!learner) return { items: [] }
      // Each page also contains the messages that arrived since the last request.
      const page = await askFor(cursor, newestOf(list.items))
      const { items } = page
      return { items, next: items.length ? page.cursor : undefined, mark: newestOf(items) }
    },
    async loadChanges(since) {
      // Includes the latest page again, since messages may have been read on another device.
      const { items } = await askFor(undefined, since)
      const news = [...items]
      // If this page doesn't reach back to `since`, the messages in between are fetched, the oldest first.
      let mark = items.every(({ sendTime }) => sendTime > since) ? since : undefined
      while (mark !== undefined) {
        const more: MessageInfo[] = (await askFor(noOlder, mark)).items
        news.push(...more)
        mark = more.length < mostNewer ? undefined : newestOf(more)
      }
      return { items: news, mark: Math.max(since, newestOf(news)) }
    },
    timeOf: ({ sendTime }) => sendTime,
    arrange: withNotice,
  })
  return list
}, ownAppId)

const newestOf = (messages: readonly MessageInfo[]) =>
  Math.max(-1, ...messages.filter(one => !isNotice(one)).map(({ sendTime }) => sendTime))

/** Marks messages as seen (1) or opened (2). If this fails, it isn't repeated. */
export async function markMessages(messages: readonly MessageInfo[], status: 1 | 2) {
  const list = inbox()
  for (const message of messages) list.put(MessageInfo.copy(message, { status }))
  const ids = messages.map(({ id }) => id!)
  await ask('setMessageStatus', { ids, status }).catch(console.warn)
}

/** The ids of the conversations and comments that are open, and of the objects that they are about. */
const read = perSession(() => new Set<Id>())

/** While the learner is reading something, messages about it are marked as seen immediately. */
export function seeNoticesAbout(id: Id, signal: AbortSignal) {
  const ids = read()
  ids.add(id)
  signal.addEventListener('abort', () => ids.delete(id))
  countUnread()
}

const tellsOf = ({ content = '' }: MessageInfo, ids: ReadonlySet<Id>) => {
  const notice = (parseJson(content) ?? {}) as Record<string, unknown>
  return ['CONVERSATION_ID', 'COMMENT_CARD_ID', 'COMMENT_ID'].some(key =>
    ids.has(String(notice[key])),
  )
}

function countUnread() {
  const unseen = inbox().items.filter(({ status }) => status === 0)
  const seen = unseen.filter(message => tellsOf(message, read()))
  if (seen.length) void markMessages(seen, 1)
  setUnreadCount(unseen.length - seen.length)
}

/**
 * Receives new messages while the learner is signed in. The open connection also shows them to friends
 * as online.
 */
export function hearMessages() {
  if (!isLoggedIn()) return
  listen(`user/${userId()}`, countMessages, session().signal)
}

/** Reloads the messages and their count. Calls during a running request are combined. */
export async function countMessages() {
  const { signal } = session()
  const list = inbox()
  await list.catchUp()
  if (!signal.aborted) countUnread()
}

/** Marks the message about a challenge as finished. */
export async function finishChallenge(coupleId: string): Promise<void> {
  const list = inbox()
  await ask('updateMessageChallenge', { coupleId })
  for (const message of list.items) {
    if (message.objectId === coupleId) list.put(MessageInfo.copy(message, { status: 1 }))
  }
  countUnread()
}

/** Shows only the latest app notice, at the top, and only if it is about a newer version than this one. */
function withNotice(messages: readonly MessageInfo[]): readonly MessageInfo[] {
  const notice = messages.findLast(isNotice)
  const others = messages.filter(message => !isNotice(message))
  return notice && tellsOfNewVersion(notice) ? [notice, ...others] : others
}

const isNotice = ({ noticeClass }: MessageInfo) => noticeClass === versionNotice

function tellsOfNewVersion({ content = '' }: MessageInfo) {
  const { appversion } = (parseJson(content) ?? {}) as { appversion?: unknown }
  return typeof appversion === 'string' && isNewerVersion(appversion, AppConstants.version)
}
