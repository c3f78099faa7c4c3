import type { Id } from '../../../shared/records/fields'
import { userId } from '../../core/session'
import { mediaFiles } from '../../device/media-files'

export const folderOf = (owner: string) => `recordings/${owner}/`
const nameOf = (cardId: Id) => folderOf(userId()) + cardId

/** The learner's own voice: the last recording for each card. Recordings never leave the device. */
export const recordings = {
  /** Returns an address from which the recording can be played. */
  find: (cardId: Id) => mediaFiles.find(nameOf(cardId)),
  save: (cardId: Id, recording: Blob) => mediaFiles.save(nameOf(cardId), recording),
  /** Gives the recordings of a guest to the learner who has just signed in. */
  moveFrom: (guestId: string) => mediaFiles.move(folderOf(guestId), folderOf(userId())),
}
