import { ownAppId, perEdition } from '../../core/edition'
import { isLoggedIn, session, userId } from '../../core/session'
import { setUnreadCount } from '../../core/unread'
import { isNewerVersion } from '../../model/basics/versions'
import { AppConstants } from '../../model/edition'
import { MessageInfo } from '../../model/records'
import { versionNotice } from '../../model/records/codes'
import { parseJson } from '../../model/records/json'
import { ask } from '../../remote'
import { listen } from '../../remote/live'
import { Listing } from '../sync/listing'

/** What others let the learner know, the latest first. */
export const inbox = perEdition(() => {
  const learner = isLoggedIn() ? userId() : undefined
  const edition = ownAppId()
  const list: Listing<MessageInfo, string> = new Listing({
    idOf: ({ id }) => id,
    load: async cursor => {
      if (!learner) return { items: [] }
      // Each page brings what came meanwhile too.
      const newest = list.items.find(message => !isNotice(message))?.sendTime ?? -1
      const asked = { userId: learner, cursor, newest, appId: edition }
      const { result } = await ask('getMessageByUser', asked)
      const items = (result?.results ?? []) as MessageInfo[]
      return { items, next: items.length ? result?.cursor : undefined }
    },
    arrange: inOrder,
  })
  return list
}, ownAppId)

/** Notes that the learner has seen (1) or opened (2) them. It is no matter when the service hears that later. */
export async function markMessages(messages: readonly MessageInfo[], status: 1 | 2) {
  const list = inbox()
  for (const message of messages) list.put(MessageInfo.copy(message, { status }))
  const ids = messages.map(({ id }) => id!)
  await ask('setMessageStatus', { ids, status }).catch(console.warn)
}

/** Keeps the messages up to date while this learner is signed in; by that, friends see them here too. */
export function hearMessages() {
  if (!isLoggedIn()) return
  listen(`user/${userId()}`, countMessages, session().signal)
}

/** Brings the messages and their count up to date, however often something says that one has come. */
export async function countMessages() {
  const { signal } = session()
  const list = inbox()
  await list.catchUp()
  if (signal.aborted) return
  setUnreadCount(list.items.filter(({ status }) => status === 0).length)
}

/** The challenge that a message is about has ended. */
export async function finishChallenge(coupleId: string): Promise<void> {
  const list = inbox()
  await ask('updateMessageChallenge', { coupleId })
  for (const message of list.items) {
    if (message.objectId === coupleId) list.put(MessageInfo.copy(message, { status: 1 }))
  }
}

/** Of the notices only the last one, on top, and only while its version is newer than this. */
function inOrder(messages: readonly MessageInfo[]): readonly MessageInfo[] {
  const notice = messages.findLast(isNotice)
  const others = messages.filter(message => !isNotice(message))
  const sorted = others.sort((a, b) => b.sendTime - a.sendTime)
  return notice && tellsOfNewVersion(notice) ? [notice, ...sorted] : sorted
}

const isNotice = ({ noticeClass }: MessageInfo) => noticeClass === versionNotice

function tellsOfNewVersion({ content = '' }: MessageInfo) {
  const { appversion } = (parseJson(content) ?? {}) as { appversion?: unknown }
  return typeof appversion === 'string' && isNewerVersion(appversion, AppConstants.version)
}
