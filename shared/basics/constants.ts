import { buildSettings } from '../editions/config'
import type { Id } from '../records/fields'

/**
 * The address of the service. In a browser, the service also delivers the page; the phone app needs
 * the full address.
 */
const serviceBaseUrl = buildSettings.VITE_SERVICE_URL ?? '/'

export const AppConstants = {
  /** Parent ids of the learner's own topics. These parents aren't stored anywhere. */
  myDataRootId: '-100' as Id,
  writingRootId: '-300' as Id,
  speakingRootId: '-400' as Id,
  /** The `importedId` of the learner's topic for words from the dictionary. */
  dictionaryTopicMark: '-500' as Id,

  serviceBaseUrl,
  /** The address of the content's pictures and sounds, with a slash at the end. */
  storageBaseUrl: buildSettings.VITE_MEDIA_URL ?? `${serviceBaseUrl}media/`,

  minuteMs: 60_000,
  pushOn: 0,
  pushOff: 1,
  reminderView: 'calendar',
}
