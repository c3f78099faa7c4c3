import type { Card } from '../records'
import { AnswerResult, TopicType } from '../records/codes'

/** The card's box; 0 for a new card. */
export const boxNumOf = ({ progress }: Card) => (progress ? Math.max(progress.boxNum, 1) : 0)

/** Whether the card is a text with questions of its own. */
export const isPassage = ({ hasChild }: Card) => hasChild === 1

/** 1 plus the number of right answers since the last wrong one, up to 5. */
export function masteryLevel({ progress }: Card) {
  const latest = progress?.history.slice(-4) ?? []
  return latest.length - latest.findLastIndex(result => result !== AnswerResult.right)
}

/** Whether the question only makes sense together with its choices. */
export const needsChoices = ({ multiChoices, type }: Card) =>
  multiChoices.length > 0 && type !== TopicType.cards

/** The value of `frontSound` for text that is spoken by the device and shown only after the answer. */
export const spokenText = 'spoken'

/** Some content has "null" instead of an empty text. "Null" is a German word. */
export const faceText = (text: string) => (text === 'null' ? '' : text)
