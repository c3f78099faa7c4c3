import { EditionConfig } from '../edition'
import { ChallengeCoupleInfo, ChallengeGame } from '../records'
import type { Id } from '../records/fields'
import type { DuelAnswer, DuelAnswers, Quiz } from './challenges'
import { finishCouple, PlayerState, winnerOf, writeAnswers, writeGame } from './challenges'

/**
 * A challenge as one player plays it. It is plain data that can be kept at any moment, and the time goes
 * on while nobody looks: `proceed` says how it stands.
 */
export interface Duel {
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
  readonly rivals: Readonly<Record<Id, DuelAnswer>>
  /** One for each question that has ended; without an answer the time or the rival ended it. */
  readonly turns: readonly (DuelAnswer | null)[]
  /** When the next question shows, or showed. */
  readonly since: number
  readonly surrendered?: true
  /** The learner has got what there was to gain. */
  readonly recorded?: true
}

const pauseMs = ({ received }: Duel) => (received ? 2000 : 1000)

export const isPlayed = ({ quizzes, surrendered, turns }: Duel) =>
  surrendered === true || turns.length >= quizzes.length

const rivalIn = ({ quizzes, rivals }: Duel, index: number) => rivals[String(quizzes[index]?.id)]

/** How long the next question can be answered: until its time is up, or the rival was right. */
function answerableMs(duel: Duel): number {
  const { timePerQuestion, turns } = duel
  const rival = rivalIn(duel, turns.length)
  const limit = timePerQuestion > 0 ? timePerQuestion * 1000 : Number.POSITIVE_INFINITY
  return rival?.right ? Math.min(rival.time, limit) : limit
}

/** The challenge as it stands at a time, with all questions ended whose time is over. */
export function proceed(duel: Duel, now: number): Duel {
  // The clock of the device was set back.
  if (now < duel.since - pauseMs(duel)) return { ...duel, since: now }
  let next = duel
  while (!isPlayed(next) && now >= next.since + answerableMs(next)) {
    next = closed(next, null, next.since + answerableMs(next))
  }
  return next
}

const closed = (duel: Duel, answer: DuelAnswer | null, time: number): Duel => ({
  ...duel,
  turns: [...duel.turns, answer],
  since: time + pauseMs(duel),
})

/** Takes the answer to the question on the screen. */
export const answerQuiz = (duel: Duel, right: boolean, index: number, now: number): Duel =>
  closed(duel, { right, index, time: Math.max(now - duel.since, 0) }, now)

/** The position of the question on the screen, and whether it can still be answered. */
export function shownQuiz(duel: Duel, now: number) {
  const { since, turns } = duel
  const isOpen = !isPlayed(duel) && (now >= since || turns.length === 0)
  return { index: isOpen ? turns.length : Math.max(turns.length - 1, 0), isOpen }
}

/** The rival's answer to a question, as soon as the player may see it. */
export function seenRival(duel: Duel, index: number, now: number): DuelAnswer | undefined {
  const rival = rivalIn(duel, index)
  if (!rival) return undefined
  const turn = duel.turns[index]
  if (turn === undefined) return now - duel.since >= rival.time ? rival : undefined
  const isBefore = turn === null || rival.time <= turn.time
  return isBefore || (rival.right && !turn.right) ? rival : undefined
}

/** What the player answered; a surrender takes it back. */
export function ownAnswers({ quizzes, surrendered, turns }: Duel): DuelAnswers {
  if (surrendered) return new Map()
  return new Map(turns.flatMap((turn, index) => (turn ? [[String(quizzes[index]!.id), turn]] : [])))
}

/** What who made the challenge answered. */
const firstAnswers = (duel: Duel): DuelAnswers =>
  duel.received ? new Map(Object.entries(duel.rivals)) : ownAnswers(duel)

/** The pairings as they are after the game: one for each opponent of a new challenge. */
export function couplesOf(duel: Duel): ChallengeCoupleInfo[] {
  const { players, received, since, surrendered } = duel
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
      hostsAnswers: writeAnswers(new Map([[hostId, firstAnswers(duel)]])),
    })
    if (!received) return finishCouple(couple, PlayerState.playing)
    const state = surrendered ? PlayerState.surrendered : PlayerState.done
    return finishCouple(couple, state, ownAnswers(duel))
  })
}

/** The challenge as the service takes it and gives it out. */
export const gameOf = (duel: Duel): ChallengeGame =>
  ChallengeGame.create({
    appId: duel.appId,
    createUserId: duel.players[0]?.[0],
    dataJson: writeGame({ quizzes: duel.quizzes, answers: firstAnswers(duel) }),
    id: duel.received?.gameId,
    name: EditionConfig.appName,
    numberQuestion: duel.quizzes.length,
    playerNames: new Map(duel.players),
    timePerQuestion: duel.timePerQuestion,
  })

/** The points so far. */
export function scoresOf(duel: Duel) {
  const winners = duel.turns.map((turn, index) => winnerOf(rivalIn(duel, index), turn ?? undefined))
  const wonBy = (side: 'host' | 'competitor') => winners.filter(winner => winner === side).length
  return { rival: wonBy('host'), own: wonBy('competitor') }
}
