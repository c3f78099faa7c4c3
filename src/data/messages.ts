import { appId } from '../core/edition'
import { isLoggedIn, perSession, userId } from '../core/session'
import { AppConstants } from '../model/edition'
import { parseJson } from '../model/json'
import type { MessageInfo } from '../model/records'
import { isNewerVersion } from '../model/versions'
import { ask } from '../remote'

/** Such a message tells of a new version of the app. */
const versionNotice = 2

/** What others let the learner know, the latest first. */
class Inbox {
  private all: MessageInfo[] = []
  private cursor?: string

  get messages(): readonly MessageInfo[] {
    return this.all
  }

  /** Adds what is new, and one more page of older messages. */
  async loadMore(): Promise<readonly MessageInfo[]> {
    if (!isLoggedIn()) return this.all
    const newest = this.all.find(message => !isNotice(message))?.sendTime ?? -1
    const { result } = await ask('getMessageByUser', {
      userId: userId(),
      cursor: this.cursor,
      newest,
      appId: appId(),
    })
    const page = result?.results as MessageInfo[] | undefined
    if (page?.length) {
      this.cursor = result?.cursor
      this.all = inOrder([...this.all, ...page])
    }
    return this.all
  }

  /** The challenge that a message is about has ended. */
  async finishChallenge(coupleId: string): Promise<void> {
    await ask('updateMessageChallenge', { coupleId })
    for (const message of this.all) if (message.objectId === coupleId) message.status = 1
  }
}

export const inbox = perSession(() => new Inbox())

/** Each message once; of the notices only the last one, and only while its version is newer than this. */
function inOrder(messages: readonly MessageInfo[]): MessageInfo[] {
  const notice = messages.findLast(isNotice)
  const others = new Map<unknown, MessageInfo>()
  for (const message of messages) {
    if (!isNotice(message) && !others.has(message.id)) others.set(message.id, message)
  }
  const sorted = [...others.values()].sort((a, b) => b.sendTime - a.sendTime)
  return notice && tellsOfNewVersion(notice) ? [notice, ...sorted] : sorted
}

const isNotice = ({ noticeClass }: MessageInfo) => noticeClass === versionNotice

function tellsOfNewVersion({ content = '' }: MessageInfo) {
  const { appversion } = (parseJson(content) ?? {}) as { appversion?: unknown }
  return typeof appversion === 'string' && isNewerVersion(appversion, AppConstants.version)
}
