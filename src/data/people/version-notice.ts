import { isNewerVersion } from '../../../shared/basics/versions'
import { MessageInfo } from '../../../shared/records'
import { MessageStatus, versionNotice } from '../../../shared/records/codes'
import { parseJson } from '../../../shared/records/json'
import { version } from '../../core/build'
import { preferences } from '../../device/preferences'

/** Whether the notice is the service's own, of a newer version of the phone app. */
export const isVersionNotice = ({ noticeClass }: MessageInfo) => noticeClass === versionNotice

function versionIn({ content = '' }: MessageInfo) {
  const { appversion } = (parseJson(content) ?? {}) as { appversion?: unknown }
  return typeof appversion === 'string' ? appversion : ''
}

/** Shows only the latest notice, at the top, and only if it is about a newer version than this one. */
export function withVersionNotice(notices: readonly MessageInfo[]): readonly MessageInfo[] {
  const latest = notices.findLast(isVersionNotice)
  const others = notices.filter(notice => !isVersionNotice(notice))
  const isNews = latest && isNewerVersion(versionIn(latest), version)
  return isNews ? [latest, ...others] : others
}

/** The service sends the same notice to everybody, so each device remembers whether it was seen. */
export const rememberSeenVersion = (notice: MessageInfo) =>
  preferences.set('seenVersion', versionIn(notice))

/** The notices, with that of a new version marked as seen if it was. */
export async function withSeenVersion(notices: MessageInfo[]): Promise<MessageInfo[]> {
  if (!notices.some(isVersionNotice)) return notices
  const seen = await preferences.get('seenVersion')
  return notices.map(notice =>
    isVersionNotice(notice) && versionIn(notice) === seen
      ? MessageInfo.copy(notice, { status: MessageStatus.seen })
      : notice,
  )
}
