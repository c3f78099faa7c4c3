import { isListeningEdition } from '../model/edition'
import { newUserSetting } from '../model/learning/settings'
import type { UserSetting } from '../model/records'
import { appId } from './edition'
import { userId } from './session'

let current: UserSetting | undefined

/** The learner's study settings; the defaults until the stored ones are loaded. */
export function settings(): UserSetting {
  current ??= newUserSetting(userId(), isListeningEdition(appId()))
  return current
}

/** Without settings the defaults hold again. */
export function useSettings(next?: UserSetting) {
  current = next
}
