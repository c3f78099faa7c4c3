import { isPassage } from '../../learning/cards'
import type { Card } from '../../records'
import { GameType } from '../../records/codes'
import { text } from '../../texts'
import type { Deck, QuestionData, Verdict } from '../parts/question'
import { askedSide, type Side, skillOf } from '../parts/sides'
import { type ChoiceQuestion, choice } from './choice'
import type { Kind } from './kind'
import { type SpellingQuestion, spelling, typedQuestion, type Written } from './spelling'

export type Part = ChoiceQuestion | SpellingQuestion

export interface PassageQuestion extends QuestionData {
  kind: 'passage'
  front: Side
  parts: readonly Part[]
}

export interface PassageResponse {
  /** The response to each question. */
  parts: readonly unknown[]
  /** The learner tapped "submit", even if some answers are missing. */
  isSent?: boolean
}

/** The percentage of right answers needed to pass. */
const enough = 80

/** A text with questions about it, all on one screen. */
export const passage: Kind<PassageQuestion, PassageResponse> = {
  label: '',
  gameType: GameType.passage,
  goesOn: false,
  repeats: false,
  // The texts that learners write for a notebook have the same sign, but no questions.
  owns: card => isPassage(card) && card.childCards.length > 0,

  make(card, deck) {
    const children = [...card.childCards].sort((a, b) => (a.orderIndex ?? 0) - (b.orderIndex ?? 0))
    if (!children.length) return undefined
    return {
      kind: 'passage',
      card,
      gameType: GameType.passage,
      front: passageSide(card),
      parts: children.map((child, index) => partOf(child, index, deck)),
    }
  },

  judge(question, response) {
    const verdicts = question.parts.map((_, index) => judgePart(question, response, index))
    if (!response.isSent && verdicts.includes(undefined)) return undefined
    const { card, parts } = question
    const results = parts.map((part, index) => ({
      card: part.card,
      right: verdicts[index]?.right ?? false,
      skill: skillOf(card),
      isPart: true as const,
    }))
    const points = results.filter(({ right }) => right).length
    const right = Math.trunc((points * 100) / parts.length) >= enough
    return { right, points, results: [{ card, right, skill: skillOf(card) }, ...results] }
  },

  finish: response => ({ ...response, isSent: true }),

  leave(question, response) {
    const sent = passage.finish!(response)
    const isAnswered = question.parts.map((_, index) => judgePart(question, sent, index))
    const answered = <T>(list: readonly T[]) => list.filter((_, index) => isAnswered[index])
    const parts = answered(question.parts)
    if (!parts.length) return undefined
    const left = {
      question: { ...question, parts },
      response: { ...sent, parts: answered(question.parts.map((_, at) => response.parts[at])) },
    }
    const verdict = passage.judge(left.question, left.response)!
    // The passage itself has no result until all its questions were answered.
    const results = verdict.results.filter(({ isPart }) => isPart)
    return {
      ...left,
      verdict: parts.length < isAnswered.length ? { ...verdict, results } : verdict,
    }
  },

  explain: (question, response) => ({
    result: response && resultOf(question, response),
    answer: '',
    why: question.front.hint,
    words: [],
  }),
}

function resultOf(question: PassageQuestion, response: PassageResponse) {
  const { points = 0 } = passage.judge(question, { ...response, isSent: true })!
  const wrong = question.parts.length - points
  return `${points} ${text('correctsLabel')} – ${wrong} ${text('incorrectsLabel')}`
}

/** The result of one question; nothing while it isn't answered. */
export function judgePart(
  { parts }: PassageQuestion,
  { isSent, parts: responses }: PassageResponse,
  index: number,
): Verdict | undefined {
  const part = parts[index]!
  const response = responses[index]
  if (response === undefined) return undefined
  if (part.kind === 'choice') return choice.judge(part, response as readonly number[])
  const written = response as Written
  return spelling.judge(part, isSent && written.text.trim() ? { ...written, isSent } : written)
}

/** The text of a passage. It is only read aloud if it is meant to be heard. */
function passageSide(card: Card): Side {
  const side = askedSide(card)
  return side.isHeard ? side : { ...side, language: 0 }
}

function partOf(card: Card, index: number, deck: Deck): Part {
  const part = choice.make(card, { ...deck, lenders: () => [] }) ?? typedQuestion(card)
  const numbered = `<b>${index + 1}.</b> ${part.front.text}`
  return { ...part, front: { ...part.front, text: numbered, sound: '', language: 0 } }
}
