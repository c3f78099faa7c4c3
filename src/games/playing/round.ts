import type { Answer } from '../../../shared/learning/game-log'
import { kindOf, type Question } from '../../../shared/questions/kinds/kinds'
import { cardsOf, type Verdict } from '../../../shared/questions/parts/question'
import { AnswerResult } from '../../../shared/records/codes'
import type { GameResult } from '../../core/places'
import { pointsFor } from './points'

/** The state of one question in the current game. */
export interface QuestionState {
  question: Question
  /** Whether the last answer was right; missing until there is one. */
  right?: boolean
  points: number
  /** The learner chose to ignore this question. */
  dropped?: boolean
  /** In a test, each question is asked only once. */
  isOnce?: boolean
  /** The response so far. In a test, the learner can leave a question half-answered and come back. */
  response?: unknown
  /** When the learner last responded. */
  time?: number
  /** Whether the response was judged. A question that is asked again is open again. */
  answered?: boolean
  /** The question was answered wrong and is asked again. */
  again?: boolean
  /** The first answer, which the result shows. Answers to a repeated question are only practice. */
  first?: {
    right: boolean
    response: unknown
    /** For a passage: whether each of its questions was answered right. */
    parts?: readonly boolean[]
  }
}

/** The state of each question at the end of a game. */
export const statesOf = ({ results }: GameResult) => results as readonly QuestionState[]

/** A running game. Except in tests, questions are repeated until they were answered right. */
export interface Round {
  readonly states: readonly QuestionState[]
  readonly index: number
  /** Counts how often a question was shown. */
  readonly turn: number
  readonly answers: readonly Answer[]
}

export const beginRound = (questions: readonly Question[], isOnce = false): Round => ({
  states: questions.map(question => ({ question, points: 0, isOnce })),
  index: 0,
  turn: 0,
  answers: [],
})

/** The state of the current question. */
export const currentState = ({ states, index }: Round): QuestionState => states[index]!

const comesAgain = ({ question, isOnce }: QuestionState) => !isOnce && kindOf(question).repeats

const isDone = (each: QuestionState) =>
  each.dropped || (comesAgain(each) ? each.right === true : each.right !== undefined)

/**
 * Whether a long pass through the questions has just ended: the last one was answered, and more than half
 * of them were shown since the last pass. Only games that repeat all their questions have passes.
 */
export const endsPass = ({ states, index }: Round, shownCount: number) =>
  states.length > 1 &&
  index === states.length - 1 &&
  states.every(comesAgain) &&
  shownCount > Math.trunc((states.length + 1) / 2)

/** The percentage of finished questions, at least 3 once there is any, so that the progress bar shows it. */
export function donePercent({ states }: Round) {
  const percent = Math.trunc((states.filter(isDone).length * 100) / states.length)
  return percent > 0 ? Math.max(percent, 3) : 0
}

/** The number of different questions asked so far, including the current one. */
export function askedCount({ states, index }: Round) {
  const answered = states.filter(each => each.first).length
  return states[index]?.first ? answered : answered + 1
}

/**
 * The cards for playing again, without ignored ones. Each is listed once, even if it was also used to
 * complete a matching question.
 */
export const playedCards = ({ states }: Round) => [
  ...new Set(states.filter(each => !each.dropped).flatMap(({ question }) => cardsOf(question))),
]

/** Whether some questions were never answered, besides those that the learner ignored. */
export const isLeftOpen = ({ states }: Round) =>
  states.some(({ dropped, first }) => !dropped && !first)

/** The first result of each question. A passage counts by its questions. */
export const firstResults = (states: readonly QuestionState[]): boolean[] =>
  states.flatMap(({ first }) => (first ? (first.parts ?? [first.right]) : []))

export const totalPoints = (states: readonly QuestionState[]) =>
  states.reduce((sum, each) => sum + each.points, 0)

/** Takes the learner's response so far to the current question, and judges it when it is complete. */
export function respond(round: Round, response: unknown, time: number): Round {
  const { answered, question } = currentState(round)
  if (answered) return round
  const verdict = kindOf(question).judge(question, response)
  return verdict
    ? answerQuestion(round, verdict, response, time)
    : withState(round, round.index, { response, time })
}

/**
 * Counts the responses that the learner has begun, for when the game ends here. In a test, only what was
 * answered counts, and the other questions of a passage stay open. They count when they were given, however long the game
 * stays open.
 */
export function finishRound(round: Round): Round {
  let finished = round
  for (const [index, { answered, response }] of round.states.entries()) {
    if (answered || response === undefined) continue
    finished = finishQuestion({ ...finished, index })
  }
  return { ...finished, index: round.index }
}

function finishQuestion(round: Round): Round {
  const { isOnce, question, response, time = Date.now() } = currentState(round)
  const { finish, judge, leave } = kindOf(question)
  const left = leave?.(question, response)
  // The learner may have typed and deleted something, or chosen only one of two answers.
  if (!left) return round
  if (isOnce) {
    const answered = withState(round, round.index, { question: left.question })
    return answerQuestion(answered, left.verdict, left.response, time)
  }
  if (!finish) return round
  const whole = finish(response)
  const verdict = judge(question, whole)
  return verdict ? answerQuestion(round, verdict, whole, time) : round
}

export function answerQuestion(
  round: Round,
  verdict: Verdict,
  response: unknown,
  time: number,
): Round {
  const current = currentState(round)
  const { question } = current
  const { right, results } = verdict
  const points = verdict.points ?? pointsFor(question.gameType, right)
  const parts = results.flatMap(({ isPart, right }) => (isPart ? [right] : []))
  const first = current.first ?? { right, response, parts: parts.length ? parts : undefined }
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
    ...withState(round, round.index, { right, points, first, response, answered: true }),
    answers: [...round.answers, ...answers],
  }
}

const withState = (round: Round, index: number, changes: Partial<QuestionState>): Round => ({
  ...round,
  states: round.states.with(index, { ...round.states[index]!, ...changes }),
})

/** Removes the current question from the game. */
export const dropQuestion = (round: Round): Round =>
  withState(round, round.index, { dropped: true })

/** Moves to the next unfinished question. Returns nothing when the game is over. */
export function nextQuestion(round: Round): Round | undefined {
  const count = round.states.length
  for (let step = 1; step <= count; step++) {
    const index = (round.index + step) % count
    if (!isDone(round.states[index]!)) return showQuestion(round, index)
  }
  return undefined
}

/** Shows a question. In a test it is as the learner left it; otherwise it is asked anew. */
export function showQuestion(round: Round, index: number): Round {
  const shown = { ...round, index, turn: round.turn + 1 }
  const { isOnce, right } = round.states[index]!
  if (isOnce) return shown
  return withState(shown, index, { response: undefined, answered: false, again: right === false })
}

/** The last five results of the card, this game's included, oldest first. */
export function lastResults(round: Round): boolean[] {
  const { card } = currentState(round).question
  const before = card.progress?.history ?? []
  const now = round.answers.filter(answer => answer.cardId === card.id).map(answer => answer.right)
  return [...before.map(result => result === AnswerResult.right), ...now].slice(-5)
}
