import { faceText } from '../../learning/cards'
import type { Card } from '../../records'
import { GameType } from '../../records/codes'
import type { QuestionData } from '../parts/question'
import { backOf, explainSides, frontOf, isWord, type Side, skillOf } from '../parts/sides'
import type { Kind } from './kind'

export interface FlipQuestion extends QuestionData {
  kind: 'flip'
  front: Side
  back: Side
}

/** The learner turns the card over and says whether they knew the answer. */
export const flip: Kind<FlipQuestion, boolean> = {
  label: '',
  gameType: 0,
  goesOn: true,
  repeats: true,
  owns: () => false,
  make: card => ({ ...studyQuestion(card), gameType: GameType.choice }),
  judge: ({ card }, known) => ({
    right: known,
    points: 0,
    results: [{ card, right: known, skill: skillOf(card) }],
  }),
  explain: ({ card, front, back }) => explainSides(card, front, [back]),
}

/** A question for the study game. For words, the hints of both sides are shown on the front. */
export function studyQuestion(card: Card): FlipQuestion {
  const front = frontOf(card)
  const back = backOf(card)
  const type = faceText(card.typeOfWord ?? '')
  const hints = [front.hint, back.hint].filter(Boolean)
  const hint = `${type && hints.length ? `(<b>${type}</b>) ` : ''}${hints.join('<br>')}`
  return {
    kind: 'flip',
    card,
    gameType: GameType.study,
    front: isWord(card) ? { ...front, hint } : front,
    back: isWord(card) ? { ...back, hint: '' } : back,
  }
}
