import { isPassage } from '../../learning/cards'
import type { Card } from '../../records'
import { TopicType } from '../../records/codes'
import { frontOf, isComplete, isShown } from './sides'

/** Speaking and writing tasks, whose answers can't be checked. */
const isTask = ({ type }: Card) => type === TopicType.speaking || type === TopicType.writing

/** Whether a practice can ask the card. */
export function isPlayable(card: Card) {
  if (isPassage(card) && card.childCards.length) return true
  if (isTask(card)) return isShown(frontOf(card))
  return !isPassage(card) && isComplete(card)
}

/** Whether the answer to the card can be checked. */
export const isJudged = (card: Card) => isPlayable(card) && !isTask(card)
