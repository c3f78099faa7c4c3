import { AppConstants } from '../../../shared/basics/constants'
import { isNewerVersion } from '../../../shared/basics/versions'
import { MessageInfo } from '../../../shared/records'
import { versionNotice } from '../../../shared/records/codes'
import { parseJson } from '../../../shared/records/json'
import { preferences } from '../../device/preferences'

/** Whether the message is the service's notice of a newer version of the phone app. */
export const isNotice = ({ noticeClass }: MessageInfo) => noticeClass === versionNotice

function versionIn({ content = '' }: MessageInfo) {
  const { appversion } = (parseJson(content) ?? {}) as { appversion?: unknown }
  return typeof appversion === 'string' ? appversion : ''
}

/** Shows only the latest notice, at the top, and only if it is about a newer version than this one. */
export function withNotice(messages: readonly MessageInfo[]): readonly MessageInfo[] {
  const notice = messages.findLast(isNotice)
  const others = messages.filter(message => !isNotice(message))
  const isNews = notice && isNewerVersion(versionIn(notice), AppConstants.version)
  return isNews ? [notice, ...others] : others
}

/** The service sends the same notice to everybody, so each device remembers whether it was seen. */
export const rememberSeen = (notice: MessageInfo) =>
  preferences.set('seenVersion', versionIn(notice))

/** The messages, with the notice marked as seen if it was. */
export async function withSeen(messages: MessageInfo[]): Promise<MessageInfo[]> {
  if (!messages.some(isNotice)) return messages
  const seen = await preferences.get('seenVersion')
  return messages.map(message =>
    isNotice(message) && versionIn(message) === seen
      ? MessageInfo.copy(message, { status: 1 })
      : message,
  )
}
