import type { Answer } from '../../data/practice'
import { type Question, skillOf } from './questions'

/** How a question stands in this game. */
export interface Mark {
  question: Question
  /** 0 not answered, 1 last answered wrong, from 2 on right that many times in a row less one. */
  state: number
  points: number
  /** The learner never wants to see it again, so this game doesn't ask it either. */
  dropped?: boolean
  /** The answer that the result tells of; those given when the question came again are practice. */
  first?: { right: boolean; picked: readonly number[] }
}

/** A running game: its questions come again until each was answered right. */
export interface Round {
  readonly marks: readonly Mark[]
  readonly index: number
  readonly answers: readonly Answer[]
}

export const beginRound = (questions: readonly Question[]): Round => ({
  marks: questions.map(question => ({ question, state: 0, points: 0 })),
  index: 0,
  answers: [],
})

const isDone = (mark: Mark) => mark.state > 1 || mark.dropped

/** The share of questions that are done, in percent; the first ones already show. */
export function donePercent({ marks }: Round) {
  const percent = Math.trunc((marks.filter(isDone).length * 100) / marks.length)
  return percent > 0 ? Math.max(percent, 3) : 0
}

export const totalPoints = (marks: readonly Mark[]) =>
  marks.reduce((sum, mark) => sum + mark.points, 0)

export function answerQuestion(
  round: Round,
  right: boolean,
  picked: readonly number[],
  time: number,
): Round {
  const mark = round.marks[round.index]!
  const { question } = mark
  const { card } = question
  const points = question.kind === 'flip' ? 0 : right ? 3 : -1
  const state = right ? Math.max(mark.state, 1) + 1 : 1
  const first = mark.first ?? { right, picked }
  const answer: Answer = {
    cardId: card.id!,
    database: card.database,
    topicId: card.topicId!,
    parentId: card.parentId!,
    right,
    gameType: question.gameType,
    skill: skillOf(card),
    points,
    time,
  }
  return {
    ...round,
    marks: round.marks.with(round.index, { ...mark, state, points, first }),
    answers: [...round.answers, answer],
  }
}

/** Asks the question on the screen no more. */
export const dropQuestion = (round: Round): Round => ({
  ...round,
  marks: round.marks.with(round.index, { ...round.marks[round.index]!, dropped: true }),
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
  const { card } = round.marks[round.index]!.question
  const before = card.progress?.history ?? []
  const now = round.answers.filter(answer => answer.cardId === card.id).map(answer => answer.right)
  return [...before.map(result => result === 1), ...now].slice(-5)
}
