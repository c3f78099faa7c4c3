import { isListeningEdition } from '../model/edition'
import { defaultGameTypes, newUserSetting } from '../model/learning/settings'
import type { UserSetting } from '../model/records'
import { appId } from './edition'
import { userId } from './session'

let current: UserSetting | undefined

/** The learner's study settings; the defaults until the stored ones are loaded. */
export function settings(): UserSetting {
  const isListening = isListeningEdition(appId())
  current ??= newUserSetting(userId(), isListening)
  if (!current.gameTypes.length) current.gameTypes = defaultGameTypes(isListening)
  return current
}

/** Without settings the defaults hold again. */
export function useSettings(next?: UserSetting) {
  current = next
}
