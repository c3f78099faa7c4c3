import { nothing } from 'lit'
import type { Topic } from '../../../shared/records'
import { LanguageId, SourceCode } from '../../../shared/records/codes'
import { tagOf } from '../../../shared/texts/languages'
import { appId } from '../../core/edition'
import { settings } from '../../core/settings'

/** The language of a topic's name for the attribute `lang`, unless it is that of the app or isn't known. */
export function nameLanguage({ database, parentId }: Topic) {
  if (parentId === appId()) return nothing
  if (database === SourceCode.content) return tagOf(LanguageId.english)
  // The vocabulary is translated for each learner.
  return database === SourceCode.vocabulary ? tagOf(settings().nativeLangId) : nothing
}
