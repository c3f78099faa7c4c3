import type { Card } from '../records'
import { TopicType } from '../records/codes'

/** 0 for a new card. */
export const boxNumOf = ({ progress }: Card) => (progress ? Math.max(progress.boxNum, 1) : 0)

/** 1 and one more for each right answer since the last wrong one, up to 5. */
export function masteryLevel({ progress }: Card) {
  const latest = progress?.history.slice(-4) ?? []
  return latest.length - latest.findLastIndex(result => result !== 1)
}

/** Whether the question makes sense only beside its choices; the sides of other cards belong to each other. */
export const needsChoices = ({ multiChoices, type }: Card) =>
  multiChoices.length > 0 && type !== TopicType.cards

/** In place of a recording: the device speaks the text, which shows only after the answer. */
export const spokenText = 'spoken'

/** Some content says "null" where there is nothing. */
export const faceText = (text: string) => (text.toLowerCase() === 'null' ? '' : text)
