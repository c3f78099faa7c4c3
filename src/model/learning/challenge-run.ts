import { EditionConfig } from '../edition'
import { ChallengeCoupleInfo, ChallengeGame } from '../records'
import type { Id } from '../records/fields'
import type { ChallengeAnswer, ChallengeAnswers, Quiz } from './challenges'
import { finishCouple, PlayerState, winnerOf, writeAnswers, writeGame } from './challenges'

/**
 * A challenge as one player plays it. It is plain data that can be kept at any moment, and the time goes
 * on while nobody looks: `proceed` says how it stands.
 */
export interface ChallengeRun {
  /** The result is sent under this name, so that it counts once. */
  readonly id: string
  readonly userId: string
  readonly appId: Id
  /** Who takes part, with their names; first who made the challenge. */
  readonly players: readonly (readonly [id: string, name: string])[]
  /** Seconds; -1 is no limit. */
  readonly timePerQuestion: number
  readonly quizzes: readonly Quiz[]
  /** The challenge that is answered, and what who made it answered; a new one has neither. */
  readonly received?: { readonly coupleId: string; readonly gameId: Id }
  readonly rivals: Readonly<Record<Id, ChallengeAnswer>>
  /** One for each question that has ended; without an answer the time or the rival ended it. */
  readonly turns: readonly (ChallengeAnswer | null)[]
  /** When the next question shows, or showed. */
  readonly since: number
  readonly surrendered?: true
  /** The learner has got what there was to gain. */
  readonly recorded?: true
}

const pauseMs = ({ received }: ChallengeRun) => (received ? 2000 : 1000)

export const isPlayed = ({ quizzes, surrendered, turns }: ChallengeRun) =>
  surrendered === true || turns.length >= quizzes.length

const rivalIn = ({ quizzes, rivals }: ChallengeRun, index: number) =>
  rivals[String(quizzes[index]?.id)]

/** How long the next question can be answered: until its time is up, or the rival was right. */
function answerableMs(run: ChallengeRun): number {
  const { timePerQuestion, turns } = run
  const rival = rivalIn(run, turns.length)
  const limit = timePerQuestion > 0 ? timePerQuestion * 1000 : Number.POSITIVE_INFINITY
  return rival?.right ? Math.min(rival.time, limit) : limit
}

/** The challenge as it stands at a time, with all questions ended whose time is over. */
export function proceed(run: ChallengeRun, now: number): ChallengeRun {
  // The clock of the device was set back.
  if (now < run.since - pauseMs(run)) return { ...run, since: now }
  let next = run
  while (!isPlayed(next) && now >= next.since + answerableMs(next)) {
    next = closed(next, null, next.since + answerableMs(next))
  }
  return next
}

const closed = (run: ChallengeRun, answer: ChallengeAnswer | null, time: number): ChallengeRun => ({
  ...run,
  turns: [...run.turns, answer],
  since: time + pauseMs(run),
})

/** Takes the answer to the question on the screen. */
export const answerQuiz = (
  run: ChallengeRun,
  right: boolean,
  index: number,
  now: number,
): ChallengeRun => closed(run, { right, index, time: Math.max(now - run.since, 0) }, now)

/** The position of the question on the screen, and whether it can still be answered. */
export function shownQuiz(run: ChallengeRun, now: number) {
  const { since, turns } = run
  const isOpen = !isPlayed(run) && (now >= since || turns.length === 0)
  return { index: isOpen ? turns.length : Math.max(turns.length - 1, 0), isOpen }
}

/** The rival's answer to a question, as soon as the player may see it. */
export function seenRival(
  run: ChallengeRun,
  index: number,
  now: number,
): ChallengeAnswer | undefined {
  const rival = rivalIn(run, index)
  if (!rival) return undefined
  const turn = run.turns[index]
  if (turn === undefined) return now - run.since >= rival.time ? rival : undefined
  const isBefore = turn === null || rival.time <= turn.time
  return isBefore || (rival.right && !turn.right) ? rival : undefined
}

/** What the player answered; a surrender takes it back. */
export function ownAnswers({ quizzes, surrendered, turns }: ChallengeRun): ChallengeAnswers {
  if (surrendered) return new Map()
  return new Map(turns.flatMap((turn, index) => (turn ? [[String(quizzes[index]!.id), turn]] : [])))
}

/** What who made the challenge answered. */
const firstAnswers = (run: ChallengeRun): ChallengeAnswers =>
  run.received ? new Map(Object.entries(run.rivals)) : ownAnswers(run)

/** The couples as they are after the game: one for each opponent of a new challenge. */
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

/** The challenge as the service takes it and gives it out. */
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

/** The points so far. */
export function scoresOf(run: ChallengeRun) {
  const winners = run.turns.map((turn, index) => winnerOf(rivalIn(run, index), turn ?? undefined))
  const wonBy = (side: 'host' | 'competitor') => winners.filter(winner => winner === side).length
  return { rival: wonBy('host'), own: wonBy('competitor') }
}
