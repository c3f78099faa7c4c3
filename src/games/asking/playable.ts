import { mediaAddress } from '../../../shared/basics/media'
import { spokenText } from '../../../shared/learning/cards'
import { isPlayable } from '../../../shared/questions/parts/playable'
import type { Card } from '../../../shared/records'
import { SourceCode } from '../../../shared/records/codes'
import { isMediaHere } from '../../data/media/files'
import { network } from '../../device/network'

/** The cards that a practice can ask now. Offline, cards whose recording isn't on the device are left out. */
export async function playableNow(cards: readonly Card[]): Promise<Card[]> {
  const playable = cards.filter(isPlayable)
  if (network.isOnline) return playable
  const areHere = await Promise.all(playable.map(isRecordingHere))
  return playable.filter((_, position) => areHere[position])
}

/** Only questions of the content depend on their recording; on other cards it is optional. */
async function isRecordingHere({ database, frontSound }: Card) {
  const isAsked = database === SourceCode.content && frontSound && frontSound !== spokenText
  return !isAsked || isMediaHere(mediaAddress(frontSound))
}
