import type { EndGame } from '../../core/places'
import type { Answer } from '../../model/learning/game-log'
import { kindOf, type Question } from '../kinds'
import type { Result, Verdict } from './kind'
import { pointsFor } from './points'

/** How a question stands in this game. */
export interface Mark {
  question: Question
  /** 0 not answered, 1 last answered wrong, from 2 on right that many times in a row less one. */
  state: number
  points: number
  /** The learner never wants to see it again, so this game doesn't ask it either. */
  dropped?: boolean
  /** A test asks it only once. */
  isOnce?: boolean
  /** The answer that the result tells of; those given when the question came again are practice. */
  first?: {
    right: boolean
    response: unknown
    /** What is counted: each card by its own, a passage as one. */
    results?: readonly Result[]
  }
}

/** How the questions of a game stood at its end. */
export const marksOf = ({ results }: EndGame) => results as readonly Mark[]

/** A running game: its questions come again until each was answered right, but not in a test. */
export interface Round {
  readonly marks: readonly Mark[]
  readonly index: number
  readonly answers: readonly Answer[]
}

export const beginRound = (questions: readonly Question[], isOnce = false): Round => ({
  marks: questions.map(question => ({ question, state: 0, points: 0, isOnce })),
  index: 0,
  answers: [],
})

/** That of the question on the screen. */
export const currentMark = ({ marks, index }: Round): Mark => marks[index]!

export const comesAgain = ({ question, isOnce }: Mark) => !isOnce && kindOf(question).repeats

const isDone = (mark: Mark) => mark.dropped || mark.state > (comesAgain(mark) ? 1 : 0)

/** The share of questions that are done, in percent; the first ones already show. */
export function donePercent({ marks }: Round) {
  const percent = Math.trunc((marks.filter(isDone).length * 100) / marks.length)
  return percent > 0 ? Math.max(percent, 3) : 0
}

/** How many questions were asked so far, the one on the screen included; those that come again count once. */
export function askedCount({ marks, index }: Round) {
  const answered = marks.filter(mark => mark.first).length
  return marks[index]?.first ? answered : answered + 1
}

/** Whether each card was known when it was asked first, as the boxes and the calendar count them. */
export function firstResults(marks: readonly Mark[]): boolean[] {
  const results = marks.flatMap(({ first }) => first?.results ?? [])
  // The first one of a card is set last.
  return [...new Map(results.toReversed().map(({ card, right }) => [card.id, right])).values()]
}

export const totalPoints = (marks: readonly Mark[]) =>
  marks.reduce((sum, mark) => sum + mark.points, 0)

export function answerQuestion(
  round: Round,
  verdict: Verdict,
  response: unknown,
  time: number,
): Round {
  const mark = currentMark(round)
  const { question } = mark
  const { right, results } = verdict
  const points = verdict.points ?? pointsFor(question.gameType, right)
  const state = right ? Math.max(mark.state, 1) + 1 : 1
  const first = mark.first ?? { right, response, results: results.filter(one => !one.isPart) }
  const answers = results.map(
    ({ card, right, skill, isPart }, index): Answer => ({
      cardId: card.id!,
      database: question.card.database,
      topicId: (isPart ? question.card : card).topicId!,
      parentId: isPart ? question.card.id! : card.parentId!,
      isPart,
      right,
      gameType: question.gameType,
      skill,
      points: index === 0 ? points : undefined,
      time,
    }),
  )
  return {
    ...round,
    marks: round.marks.with(round.index, { ...mark, state, points, first }),
    answers: [...round.answers, ...answers],
  }
}

/** Asks the question on the screen no more. */
export const dropQuestion = (round: Round): Round => ({
  ...round,
  marks: round.marks.with(round.index, { ...currentMark(round), dropped: true }),
})

/** Moves on to the next question that isn't done yet; nothing when the game is over. */
export function nextQuestion(round: Round): Round | undefined {
  const count = round.marks.length
  for (let step = 1; step <= count; step++) {
    const index = (round.index + step) % count
    if (!isDone(round.marks[index]!)) return { ...round, index }
  }
  return undefined
}

/** The last five results of the card, this game's included, oldest first. */
export function lastResults(round: Round): boolean[] {
  const { card } = currentMark(round).question
  const before = card.progress?.history ?? []
  const now = round.answers.filter(answer => answer.cardId === card.id).map(answer => answer.right)
  return [...before.map(result => result === 1), ...now].slice(-5)
}
