import { ChallengeCoupleInfo } from '../records'
import type { Id } from '../records/fields'
import { parseJson } from '../records/json'

/** The values of `playerStates`. In all states except `playing`, the player has finished. */
export const PlayerState = { playing: 0, done: 1, surrendered: 2, outOfTime: 3 } as const

/** The values of `status` in a challenge. Up to `lastOver`, it is over. */
const ChallengeStatus = { open: 0, over: 1, lastOver: 3 } as const

/** How a challenge ended. */
export const OutcomeCode = {
  draw: 0,
  hostWon: 1,
  competitorWon: 2,
  hostGaveUp: 3,
  competitorGaveUp: 4,
  /** The competitor never played. */
  outOfTime: 5,
} as const

/** In one challenge. */
export const mostOpponents = 50
export const mostQuestions = 30

/** One player's answer to a question. */
export interface ChallengeAnswer {
  readonly right: boolean
  /** In milliseconds. */
  readonly time: number
  /** The index of the chosen answer, or -1. */
  readonly index: number
  /** The typed text or the words in the chosen order, for questions without choices. */
  readonly text?: string
}

/** One player's answers by card id. */
export type ChallengeAnswers = ReadonlyMap<Id, ChallengeAnswer>

/** A question of a challenge, in the format of the service. The last three fields are optional. */
export interface Quiz {
  readonly id: number
  readonly parentId: number
  readonly topicId: number
  readonly topicName: string
  readonly questionText: string
  readonly hint: string
  readonly level: number
  readonly questionImage: string
  readonly questionSound: string
  readonly answers: readonly { readonly a: string; readonly i: number }[]
  /** An index in `answers`. */
  readonly correctIndex: number
  /** The indexes of all right answers, if there are several. */
  readonly correctIndexes?: readonly number[]
  /** The game type; a multiple choice if missing. */
  readonly gameType?: number
  /** Other accepted word orders or spellings. */
  readonly code?: string
  /** The language of a typed answer; 0 if unknown. */
  readonly language?: number
}

/** The questions of a challenge, and the answers of the player who created it. */
export interface ChallengeQuestions {
  readonly quizzes: readonly Quiz[]
  readonly answers: ChallengeAnswers
}

type Fields = Readonly<Record<string, unknown>>
const isObject = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const parts = { right: 'answerResult', time: 'answerTime', index: 'answerIndex' } as const
/** An optional field: only typed answers have it. */
const textPart = 'answerText'
const longestText = 300

const toNumber = (value: unknown) => {
  const number = Math.trunc(Number(value))
  return value !== null && value !== undefined && Number.isSafeInteger(number) ? number : -1
}

const answerFrom = (
  right: unknown,
  time: unknown,
  index: unknown,
  text: unknown,
): ChallengeAnswer => ({
  right: right === true,
  time: toNumber(time),
  index: toNumber(index),
  ...(typeof text === 'string' && { text: text.slice(0, longestText) }),
})

export function writeGame({ quizzes, answers }: ChallengeQuestions): string {
  const ofAll = (part: keyof ChallengeAnswer, none: unknown) =>
    Object.fromEntries(quizzes.map(({ id }) => [id, answers.get(String(id))?.[part] ?? none]))
  return JSON.stringify({
    gameObjects: quizzes,
    [parts.right]: ofAll('right', false),
    [parts.time]: ofAll('time', -1),
    [parts.index]: ofAll('index', -1),
    ...(hasText([answers]) && { [textPart]: ofAll('text', undefined) }),
  })
}

const hasText = (players: readonly ChallengeAnswers[]) =>
  players.some(answers => [...answers.values()].some(({ text }) => text !== undefined))

/** Returns nothing if the text is invalid. Single invalid questions are left out. */
export function readGame(text: string): ChallengeQuestions | undefined {
  const game = parseJson(text)
  if (!isObject(game) || !Array.isArray(game.gameObjects)) return undefined
  const [rights, times, indexes] = Object.values(parts).map(part => game[part])
  if (!isObject(rights) || !isObject(times) || !isObject(indexes)) return undefined
  const texts = isObject(game[textPart]) ? game[textPart] : {}
  const answers = Object.keys(rights)
    .map((id): [Id, ChallengeAnswer] => [
      id,
      answerFrom(rights[id], times[id], indexes[id], texts[id]),
    ])
    .filter(([, { time }]) => time >= 0)
  return { quizzes: game.gameObjects.flatMap(parseQuiz), answers: new Map(answers) }
}

function parseQuiz(raw: unknown): Quiz | [] {
  if (!isObject(raw) || !Array.isArray(raw.answers) || typeof raw.correctIndex !== 'number') {
    return []
  }
  const answers = raw.answers.filter(isObject).map(({ a, i }) => ({ a: toText(a), i: toNumber(i) }))
  const number = (name: string) => Math.max(toNumber(raw[name]), 0)
  const quiz: Quiz = {
    id: number('id'),
    parentId: number('parentId'),
    topicId: number('topicId'),
    topicName: toText(raw.topicName),
    questionText: toText(raw.questionText),
    hint: toText(raw.hint),
    level: number('level'),
    questionImage: toText(raw.questionImage),
    questionSound: toText(raw.questionSound),
    answers,
    correctIndex: raw.correctIndex,
    ...(Array.isArray(raw.correctIndexes) && {
      correctIndexes: raw.correctIndexes.map(toNumber),
    }),
    ...(typeof raw.gameType === 'number' && { gameType: raw.gameType }),
    ...(typeof raw.code === 'string' && { code: raw.code }),
    ...(typeof raw.language === 'number' && { language: raw.language }),
  }
  return isShort(quiz) ? quiz : []
}

/** More than any question has. */
const mostAnswers = 30
/** In characters, of all other spellings or word orders. */
const longestCode = 1000

/** Whether a question can be in a challenge. Judging a longer one would keep the service and the other players' phones busy. */
export const isShort = ({ answers, code = '', correctIndexes = [] }: Quiz) =>
  Math.max(answers.length, correctIndexes.length) <= mostAnswers && code.length <= longestCode

const toText = (value: unknown) => (typeof value === 'string' && value !== 'null' ? value : '')

/** Converts the answers of both players to the format of `hostsAnswers`. */
export function writeAnswers(players: ReadonlyMap<string, ChallengeAnswers>): string {
  const cards = new Set([...players.values()].flatMap(answers => [...answers.keys()]))
  const all = (part: keyof ChallengeAnswer) =>
    Object.fromEntries(
      [...cards].map(card => [
        card,
        Object.fromEntries(
          [...players].flatMap(([player, answers]) =>
            answers.has(card) ? [[player, answers.get(card)![part]]] : [],
          ),
        ),
      ]),
    )
  return JSON.stringify({
    [parts.right]: all('right'),
    [parts.time]: all('time'),
    [parts.index]: all('index'),
    ...(hasText([...players.values()]) && { [textPart]: all('text') }),
  })
}

/** One player's answers; empty if they haven't played or the text is invalid. */
export function answersOf(
  { hostsAnswers = '' }: ChallengeCoupleInfo,
  userId = '',
): ChallengeAnswers {
  const all = parseJson(hostsAnswers)
  const found = new Map<Id, ChallengeAnswer>()
  if (!isObject(all)) return found
  const at = (part: string, card: string) => {
    const ofCard = isObject(all[part]) ? (all[part] as Fields)[card] : undefined
    return isObject(ofCard) && Object.hasOwn(ofCard, userId) ? ofCard[userId] : undefined
  }
  for (const card of Object.keys(isObject(all[parts.right]) ? (all[parts.right] as Fields) : {})) {
    const [right, time, index, text] = [...Object.values(parts), textPart].map(part =>
      at(part, card),
    )
    const answer = answerFrom(right, time, index, text)
    if (answer.time >= 0) found.set(card, answer)
  }
  return found
}

export const isOver = ({ status }: ChallengeCoupleInfo) =>
  status >= ChallengeStatus.over && status <= ChallengeStatus.lastOver

/** The opponent of this player. */
export function opponentOf(couple: ChallengeCoupleInfo, userId: string) {
  const { hostId = '', hostName = '', competitorId = '', competitorName = '' } = couple
  return userId === hostId
    ? { id: competitorId, name: competitorName }
    : { id: hostId, name: hostName }
}

/** Adds the challenged player's answers, and calculates the scores. */
export function finishCouple(
  couple: ChallengeCoupleInfo,
  state: number,
  answers: ChallengeAnswers = new Map(),
): ChallengeCoupleInfo {
  const { hostId = '', competitorId = '' } = couple
  const theirs = answersOf(couple, hostId)
  const won = wonOf(theirs, answers)
  return ChallengeCoupleInfo.copy(couple, {
    hostsAnswers: writeAnswers(
      new Map([
        [hostId, theirs],
        [competitorId, answers],
      ]),
    ),
    playerStates: new Map<string, number>([
      [hostId, PlayerState.done],
      [competitorId, state],
    ]),
    scores: new Map([
      [hostId, won.host.length],
      [competitorId, won.competitor.length],
    ]),
    status: state === PlayerState.playing ? ChallengeStatus.open : ChallengeStatus.over,
  })
}

export type PlayerRole = 'host' | 'competitor'

/**
 * The player who was the first to give the right answer. If both took the same time, the challenged
 * player wins.
 */
export function winnerOf(
  host?: ChallengeAnswer,
  competitor?: ChallengeAnswer,
): PlayerRole | undefined {
  if (host?.right && !(competitor?.right && competitor.time <= host.time)) return 'host'
  return competitor?.right ? 'competitor' : undefined
}

/** The outcome of a finished challenge, for all places that show it. */
export interface Outcome {
  readonly code: (typeof OutcomeCode)[keyof typeof OutcomeCode]
  readonly winner?: PlayerRole
  readonly crown?: PlayerRole
  /** Missing if a player gave up. */
  readonly scores?: Readonly<Record<PlayerRole, number>>
  /** The total time for the questions that each player has won, in milliseconds. */
  readonly times: Readonly<Record<PlayerRole, number>>
}

export function outcomeOf(couple: ChallengeCoupleInfo): Outcome {
  const { hostId = '', competitorId = '' } = couple
  const scoreOf = (id: string) => Math.max(couple.scores.get(id) ?? 0, 0)
  const scores = { host: scoreOf(hostId), competitor: scoreOf(competitorId) }
  const won = wonOf(answersOf(couple, hostId), answersOf(couple, competitorId))
  const times = { host: sum(won.host), competitor: sum(won.competitor) }
  const code = codeOf(
    couple.playerStates.get(hostId),
    couple.playerStates.get(competitorId),
    scores.host - scores.competitor,
  )
  switch (code) {
    case OutcomeCode.draw: {
      const quicker = times.host < times.competitor ? 'host' : 'competitor'
      const winner = times.host === times.competitor ? undefined : quicker
      return { code, winner, crown: winner, scores, times }
    }
    case OutcomeCode.hostWon:
      return { code, winner: 'host', crown: 'host', scores, times }
    case OutcomeCode.competitorWon:
      return { code, winner: 'competitor', crown: 'competitor', scores, times }
    case OutcomeCode.outOfTime:
      // The host wins, but without a crown.
      return { code, winner: 'host', scores, times }
    default:
      return { code, winner: 'host', crown: 'host', times }
  }
}

function codeOf(host: number | undefined, competitor: number | undefined, lead: number) {
  if (host === PlayerState.done && competitor === PlayerState.done) {
    if (lead === 0) return OutcomeCode.draw
    return lead > 0 ? OutcomeCode.hostWon : OutcomeCode.competitorWon
  }
  const gaveUp = (state?: number) => !state || state === PlayerState.surrendered
  if (competitor === undefined) return OutcomeCode.competitorGaveUp
  if (gaveUp(host)) return OutcomeCode.hostGaveUp
  if (gaveUp(competitor)) return OutcomeCode.competitorGaveUp
  return competitor === PlayerState.outOfTime ? OutcomeCode.outOfTime : OutcomeCode.draw
}

/** The times of the answers that won their question. */
function wonOf(host: ChallengeAnswers, competitor: ChallengeAnswers): Record<PlayerRole, number[]> {
  const won: Record<PlayerRole, number[]> = { host: [], competitor: [] }
  for (const card of new Set([...host.keys(), ...competitor.keys()])) {
    const answers = { host: host.get(card), competitor: competitor.get(card) }
    const winner = winnerOf(answers.host, answers.competitor)
    if (winner) won[winner].push(answers[winner]!.time)
  }
  return won
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)
