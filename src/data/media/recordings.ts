import { userId } from '../../core/session'
import { mediaFiles } from '../../device/media-files'
import type { Id } from '../../model/records/fields'

const nameOf = (cardId: Id) => `recordings/${userId()}/${cardId}`

/** The learner's own voice, the last recording of each card. It never leaves the device. */
export const recordings = {
  /** An address to play it from. */
  find: (cardId: Id) => mediaFiles.find(nameOf(cardId)),
  save: (cardId: Id, recording: Blob) => mediaFiles.save(nameOf(cardId), recording),
}
