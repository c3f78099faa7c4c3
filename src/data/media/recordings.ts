import type { Id } from '../../../shared/records/fields'
import { userId } from '../../core/session'
import { mediaFiles } from '../../device/media-files'

const nameOf = (cardId: Id) => `recordings/${userId()}/${cardId}`

/** The learner's own voice: the last recording for each card. Recordings never leave the device. */
export const recordings = {
  /** Returns an address from which the recording can be played. */
  find: (cardId: Id) => mediaFiles.find(nameOf(cardId)),
  save: (cardId: Id, recording: Blob) => mediaFiles.save(nameOf(cardId), recording),
}
