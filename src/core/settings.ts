import { isListeningEdition } from '../../shared/editions/config'
import { newUserSetting } from '../../shared/learning/settings'
import type { UserSetting } from '../../shared/records'
import { LanguageId } from '../../shared/records/codes'
import { userId } from './session'

let current: UserSetting | undefined

/** The learner's study settings; the defaults until the stored ones are loaded. */
export function settings(): UserSetting {
  current ??= newUserSetting(userId(), isListeningEdition())
  return current
}

/** Whether words are read aloud without a tap. */
export const hearsWords = () => isListeningEdition() && settings().gameWithSound === 1

/** Without an argument, the defaults are restored. */
export function useSettings(next?: UserSetting) {
  current = next
}

/** Nobody needs a dictionary for their own language. */
export const hasDictionary = (languageId: number = LanguageId.english) => {
  const { nativeLangId } = settings()
  return nativeLangId > 0 && nativeLangId !== languageId
}
