import { EditionConfig } from '../editions/config'
import { ChallengeCoupleInfo, ChallengeGame } from '../records'
import type { Id } from '../records/fields'
import type { ChallengeAnswer, ChallengeAnswers, Quiz } from './challenges'
import { finishCouple, PlayerState, winnerOf, writeAnswers, writeGame } from './challenges'

/**
 * A challenge from the view of one player. It is plain data that can be stored at any time. Time
 * continues while the app is closed, and `proceed` updates the state.
 */
export interface ChallengeRun {
  /** Also the request id of the result, so that it is counted only once. */
  readonly id: string
  readonly userId: string
  readonly appId: Id
  /** The ids and names of the players. The first one created the challenge. */
  readonly players: readonly (readonly [id: string, name: string])[]
  /** The limit in seconds; -1 for none. */
  readonly timePerQuestion: number
  readonly quizzes: readonly Quiz[]
  /** Set if the challenge was created by somebody else. */
  readonly received?: { readonly coupleId: string; readonly gameId: Id }
  /** The opponent's answers in a received challenge. Devices store them under this name. */
  readonly rivals: Readonly<Record<Id, ChallengeAnswer>>
  /**
   * One entry for each finished question; null if the player didn't answer before the time was up or
   * the opponent was right.
   */
  readonly turns: readonly (ChallengeAnswer | null)[]
  /** The time at which the current question is or was shown. */
  readonly since: number
  readonly surrendered?: true
  /** Whether the points were already added to the learner's experience. */
  readonly recorded?: true
}

const pauseMs = ({ received }: ChallengeRun) => (received ? 2000 : 1000)

export const isPlayed = ({ quizzes, surrendered, turns }: ChallengeRun) =>
  surrendered === true || turns.length >= quizzes.length

const opponentsAnswer = ({ quizzes, rivals }: ChallengeRun, index: number) =>
  rivals[String(quizzes[index]?.id)]

/**
 * How long the current question can be answered: until the time limit, or until the opponent's right
 * answer.
 */
function answerableMs(run: ChallengeRun): number {
  const { timePerQuestion, turns } = run
  const theirs = opponentsAnswer(run, turns.length)
  const limit = timePerQuestion > 0 ? timePerQuestion * 1000 : Number.POSITIVE_INFINITY
  return theirs?.right ? Math.min(theirs.time, limit) : limit
}

/** The state at a given time: finishes all questions whose time is over. */
export function proceed(run: ChallengeRun, now: number): ChallengeRun {
  // The device's clock was set back.
  if (now < run.since - pauseMs(run)) return { ...run, since: now }
  let next = run
  while (!isPlayed(next) && now >= next.since + answerableMs(next)) {
    next = closed(next, null, next.since + answerableMs(next))
  }
  return next
}

/**
 * Whether the learner has left a new challenge: the time of several questions ran out at once, or that of the last one
 * while nobody was playing, or no question was answered at all. Its opponents must not hear of it.
 */
export function isLeft(run: ChallengeRun, now: number, isPlaying = false): boolean {
  if (run.received || run.recorded) return false
  const next = proceed(run, now)
  if (isPlayed(next) && !next.turns.some(turn => turn)) return true
  if (isPlayed(run)) return false
  return next.turns.length > run.turns.length + 1 || (!isPlaying && isPlayed(next))
}

const closed = (run: ChallengeRun, answer: ChallengeAnswer | null, time: number): ChallengeRun => ({
  ...run,
  turns: [...run.turns, answer],
  since: time + pauseMs(run),
})

/** Records the answer to the current question. */
export const answerQuiz = (
  run: ChallengeRun,
  answer: Omit<ChallengeAnswer, 'time'>,
  now: number,
): ChallengeRun => closed(run, { ...answer, time: Math.max(now - run.since, 0) }, now)

/** The index of the visible question, and whether it can still be answered. */
export function shownQuiz(run: ChallengeRun, now: number) {
  const { since, turns } = run
  const isOpen = !isPlayed(run) && (now >= since || turns.length === 0)
  return { index: isOpen ? turns.length : Math.max(turns.length - 1, 0), isOpen }
}

/** The opponent's answer to a question, as soon as the player may see it. */
export function seenOpponentsAnswer(
  run: ChallengeRun,
  index: number,
  now: number,
): ChallengeAnswer | undefined {
  const theirs = opponentsAnswer(run, index)
  if (!theirs) return undefined
  const turn = run.turns[index]
  if (turn === undefined) return now - run.since >= theirs.time ? theirs : undefined
  const isBefore = turn === null || theirs.time <= turn.time
  return isBefore || (theirs.right && !turn.right) ? theirs : undefined
}

/** The player's own answers. After giving up, they don't count. */
export function ownAnswers({ quizzes, surrendered, turns }: ChallengeRun): ChallengeAnswers {
  if (surrendered) return new Map()
  return new Map(turns.flatMap((turn, index) => (turn ? [[String(quizzes[index]!.id), turn]] : [])))
}

/** The answers of the player who created the challenge. */
const firstAnswers = (run: ChallengeRun): ChallengeAnswers =>
  run.received ? new Map(Object.entries(run.rivals)) : ownAnswers(run)

/** The result for each couple of players: a new challenge has one for each opponent. */
export function couplesOf(run: ChallengeRun): ChallengeCoupleInfo[] {
  const { players, received, since, surrendered } = run
  const [[hostId, hostName] = ['', ''], ...others] = players
  return others.map(([competitorId, competitorName]) => {
    const couple = ChallengeCoupleInfo.create({
      id: received?.coupleId,
      gameId: received?.gameId,
      lastUpdate: since,
      hostId,
      hostName,
      competitorId,
      competitorName,
      hostsAnswers: writeAnswers(new Map([[hostId, firstAnswers(run)]])),
    })
    if (!received) return finishCouple(couple, PlayerState.playing)
    const state = surrendered ? PlayerState.surrendered : PlayerState.done
    return finishCouple(couple, state, ownAnswers(run))
  })
}

/** The challenge in the format of the service. */
export const gameOf = (run: ChallengeRun): ChallengeGame =>
  ChallengeGame.create({
    appId: run.appId,
    createUserId: run.players[0]?.[0],
    dataJson: writeGame({ quizzes: run.quizzes, answers: firstAnswers(run) }),
    id: run.received?.gameId,
    name: EditionConfig.appName,
    numberQuestion: run.quizzes.length,
    playerNames: new Map(run.players),
    timePerQuestion: run.timePerQuestion,
  })

/** The current score. */
export function scoresOf(run: ChallengeRun) {
  const winners = run.turns.map((turn, index) =>
    winnerOf(opponentsAnswer(run, index), turn ?? undefined),
  )
  const wonBy = (side: 'host' | 'competitor') => winners.filter(winner => winner === side).length
  return { opponent: wonBy('host'), own: wonBy('competitor') }
}
