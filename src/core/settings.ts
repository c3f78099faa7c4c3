import { isListeningEdition } from '../model/edition'
import { UserSetting } from '../model/records'
import { appId } from './edition'
import { userId } from './session'

let current: UserSetting | undefined

/** The learner's study settings; the defaults until the stored ones are loaded. They outlive a log-out. */
export function settings(): UserSetting {
  current ??= UserSetting.create({ userId: userId(), nativeLangId: 16, topicId: '16' })
  if (!current.gameTypes.length) {
    current.gameTypes = isListeningEdition(appId()) ? [6, 3, 4, 17] : [6, 3]
  }
  return current
}

export function useSettings(next: UserSetting | undefined) {
  current = next
}
