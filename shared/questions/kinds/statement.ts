import { randomInt } from '../../basics/random'
import type { Card } from '../../records'
import { GameType } from '../../records/codes'
import { borrowAnswers } from '../parts/borrowing'
import { sideToAsk, sideToRead } from '../parts/listening'
import type { Deck, QuestionData } from '../parts/question'
import {
  allRightAnswers,
  answerKey,
  backOf,
  explainSides,
  frontOf,
  isShown,
  rightAnswers,
  type Side,
  sideOf,
  skillOf,
} from '../parts/sides'
import type { Kind } from './kind'

export interface StatementQuestion extends QuestionData {
  kind: 'statement'
  front: Side
  /** The answer in the statement. */
  shown: Side
  isTrue: boolean
  /** The right answer. */
  answer: Side
  /** The question that the shown answer really belongs to, if it is from another card. */
  other?: Side
}

/** The learner says whether an answer is right for the question. */
export const statement: Kind<StatementQuestion, boolean> = {
  label: 'gameTrueFalse',
  gameType: GameType.statement,
  mix: { icon: 'right', levels: [1, 2] },
  inTime: [3, 5],
  inChallenge: {
    write: (_, saysTrue) => ({ index: Number(saysTrue) }),
    read: (_, { index }) => index === 1,
  },
  goesOn: false,
  repeats: true,
  owns: () => false,

  make(card, deck) {
    const { random } = deck
    const answers = rightAnswers(card)
    if (!answers.every(isShown)) return undefined
    const wrong = wrongAnswers(card, deck)
    // Without a wrong answer, every statement would be true.
    if (!wrong.length) return undefined
    const [answer] = answers as [Side]
    const base = {
      kind: 'statement',
      card,
      gameType: GameType.statement,
      front: sideToRead(card, deck),
      answer,
    } as const
    if (randomInt(2, random) === 1) return { ...base, shown: answer, isTrue: true }
    const front = sideToAsk(card, deck)
    return { ...base, front, ...wrong[randomInt(wrong.length, random)]!, isTrue: false }
  },

  judge({ card, isTrue }, saysTrue) {
    const right = saysTrue === isTrue
    return { right, results: [{ card, right, skill: skillOf(card) }] }
  },

  explain: ({ card, front, answer }) => explainSides(card, front, [answer]),
}

/** The card's own wrong choices or, if it has none, the answer of another card. */
function wrongAnswers(card: Card, deck: Deck) {
  const right = allRightAnswers(card).map(answerKey)
  const { writtenIn } = backOf(card)
  const texts = card.multiChoices.filter(text => text.trim())
  const own = texts.map(text => ({ shown: sideOf(text, writtenIn) }))
  if (own.length) return own.filter(({ shown }) => !right.includes(answerKey(shown)))
  return borrowAnswers(card, deck, 1).map(({ answer, from }) => ({
    shown: answer,
    other: frontOf(from),
  }))
}
