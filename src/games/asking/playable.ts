import { isMediaHere } from '../../data/media/files'
import { network } from '../../device/network'
import { mediaAddress } from '../../model/basics/media'
import { spokenText } from '../../model/learning/cards'
import type { Card } from '../../model/records'
import { SourceCode } from '../../model/records/codes'
import { isPlayable } from '../kinds/kinds'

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
