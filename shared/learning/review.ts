import { Day, formatDate } from '../basics/day'
import { justAfter, laterThan } from '../basics/merge'
import { type Card, CardProgress, type UserSetting } from '../records'
import { AnswerResult, GameType, lastBox } from '../records/codes'
import type { Id } from '../records/fields'
import { reviewDays } from './settings'

export interface AnswerOutcome {
  /** One of `AnswerResult`. */
  result: number
  gameType: number
  /** If false, the answer isn't added to the card's history. */
  keepsResult?: boolean
}

/** The id is the same on all devices. */
export const cardProgressId = (userId: string, appId: Id, cardId: Id) =>
  [appId, cardId, userId].join('_')

/** A new record for a card that was never answered. */
export const newCardProgress = (card: Card, userId: string, appId: Id) =>
  CardProgress.create({
    id: cardProgressId(userId, appId, card.id!),
    appId,
    userId,
    cardId: card.id,
    parentId: card.topicId,
    realParentId: card.parentId,
  })

/** An answer to a card. Its time tells it apart from all others. */
export interface CardAnswer {
  readonly right: boolean
  readonly gameType: number
  readonly time: number
}

/** How many answers of a card are kept: the first one, which counts for the exam, and the latest. */
const mostAnswers = 200

const dayMs = 86_400_000

/** The results of the answers by their times. Without a time, the place in the list serves as one. */
const resultsOf = ({ answerTimes, history }: CardProgress) =>
  new Map(history.map((result, at) => [answerTimes[at] || at + 1, result]))

const latestOf = (results: ReadonlyMap<number, unknown>) => Math.max(0, ...results.keys())

/**
 * Joins two records of a card by putting their answers together, in the order of their times. The box and the next
 * review follow from these. Returns `other` itself if it has everything.
 */
export function joined(one: CardProgress, other: CardProgress, setting: UserSetting): CardProgress {
  const [mine, theirs] = [resultsOf(one), resultsOf(other)]
  // Of a card that was never answered, such as a looked-up word, only the next review is known.
  if (!mine.size && !theirs.size) return timeOf(one) > timeOf(other) ? one : other
  const all = [...mine, ...theirs]
  const results = new Map(all.sort(([a], [b]) => a - b))
  const times = [...results.keys()]
  const answerTimes = [...times.slice(0, 1), ...times.slice(1).slice(1 - mostAnswers)]
  if (answerTimes.every(time => theirs.has(time))) return other
  const latest = latestOf(mine) > latestOf(theirs) ? one : other
  const history = answerTimes.map(time => results.get(time)!)
  const boxNum = boxOf(history)
  return CardProgress.copy(latest, {
    answerTimes,
    history,
    boxNum,
    reviewDate: movedReview(latest, boxNum, setting),
    // Each join is a change, which may have to be sent.
    lastUpdate: justAfter(Math.max(timeOf(one), timeOf(other))),
  })
}

const timeOf = ({ lastUpdate = -1 }: CardProgress) => lastUpdate

/** The next review counts from the day of the last answer, which only the learner's devices know. */
function movedReview({ boxNum, reviewDate }: CardProgress, box: number, setting: UserSetting) {
  if (reviewDate <= 0) return reviewDate
  return reviewDate + (reviewDays(setting, box) - reviewDays(setting, boxNum)) * dayMs
}

/** The record of a card that got only these answers, such as those of one game. */
export function answered(
  card: CardProgress,
  answers: readonly CardAnswer[],
  setting: UserSetting,
): CardProgress {
  // The study game only shows cards, so it doesn't change their progress.
  const given = answers.filter(({ gameType }) => gameType !== GameType.study)
  const last = given.at(-1)
  if (!last) return card
  const history = given.map(({ right }) => resultOf(right))
  const next = CardProgress.copy(card, {
    answerTimes: given.map(({ time }) => time),
    history,
    gamesPlayed: gamesAfter(card, given),
    boxNum: boxOf(history),
    lastResult: resultOf(last.right),
    lastUpdate: last.time,
  })
  return scheduleReview(next, setting, Day.start(last.time))
}

/** A right answer adds its game unless the card has passed, and a wrong one removes it. */
function gamesAfter({ boxNum, gamesPlayed }: CardProgress, answers: readonly CardAnswer[]) {
  const games = [...gamesPlayed]
  let box = boxNum
  for (const { gameType, right } of answers) {
    const at = games.indexOf(gameType)
    if (right && at < 0 && box < lastBox) games.push(gameType)
    if (!right && at >= 0) games.splice(at, 1)
    box = boxAfter(box, resultOf(right))
  }
  return games
}

const resultOf = (right: boolean) => (right ? AnswerResult.right : AnswerResult.wrong)

/** A right answer moves the card up one box, a wrong one back to the first. */
export function afterAnswer(progress: CardProgress, answer: AnswerOutcome, now = Date.now()) {
  const { result, gameType, keepsResult = true } = answer
  // The study game only shows cards, so it doesn't change their progress.
  if (gameType === GameType.study) return progress
  const time = laterThan(progress.lastUpdate, now)
  const next = CardProgress.copy(progress, { lastUpdate: time })
  const { gamesPlayed } = next
  if (result === AnswerResult.right) {
    if (next.boxNum < lastBox && !gamesPlayed.includes(gameType)) gamesPlayed.push(gameType)
  } else if (result === AnswerResult.wrong) {
    const played = gamesPlayed.indexOf(gameType)
    if (played >= 0) gamesPlayed.splice(played, 1)
  }
  next.boxNum = boxAfter(next.boxNum, result)
  if (keepsResult) {
    next.answerTimes = [...timesIn(progress), time]
    next.history.push(result)
  }
  return next
}

/** The box of a card after these results, the oldest first. */
export const boxOf = (history: readonly number[]) => history.reduce(boxAfter, 1)

const boxAfter = (boxNum: number, result: number) => {
  if (result === AnswerResult.right) return Math.min(boxNum + 1, lastBox)
  return result === AnswerResult.wrong ? 1 : boxNum
}

/** The times of all results. Earlier versions of the app may have added some without any; 0 stands for an unknown one. */
function timesIn({ answerTimes, history, lastUpdate = 0 }: CardProgress): number[] {
  const last = history.length - 1
  const isKnown = answerTimes.length > 0
  return history.map((_, at) => answerTimes[at] ?? (isKnown ? lastUpdate - (last - at) : 0))
}

/**
 * The progress from an app that stores no times, with those that are known from `before`. What was answered since came
 * with this change, not later than `now`.
 */
export function withTimesFrom(
  before: CardProgress | undefined,
  progress: CardProgress,
  now: number,
) {
  if (!before) return progress
  const { history, lastUpdate = 0, reviewDate } = progress
  const time = lastUpdate > 0 ? Math.min(lastUpdate, now) : now
  // Of several devices that were offline, one may not know all answers, but its last one is new. Without an answer, these
  // apps only end the reviews of a question that the content no longer has.
  const isAnswered = reviewDate !== 0 && time >= laterThan(before.lastUpdate, 0)
  const added = Math.max(history.length - before.history.length, isAnswered ? 1 : 0)
  const known = history.length - added
  const times = history.map((_, at) =>
    at < known ? (before.answerTimes[at] ?? 0) : time - (history.length - 1 - at),
  )
  return CardProgress.copy(progress, { answerTimes: times.some(Boolean) ? times : [] })
}

/** The results with a time, and those from before there were any. */
function answersIn(progress: CardProgress) {
  const times = timesIn(progress)
  const answers = progress.history.map((result, at) => ({ result, time: times[at]! }))
  return {
    early: answers.filter(({ time }) => time <= 0),
    timed: answers.filter(({ time }) => time > 0),
  }
}

type Answers = ReturnType<typeof answersIn>['timed']

function without(answers: Answers, others: Answers): Answers {
  const times = new Set(others.map(({ time }) => time))
  return answers.filter(({ time }) => !times.has(time))
}

/**
 * How many of the early answers count in both records together. Usually they are the same ones, and what one device knows
 * without a time may have one on the other. But a device may also have begun `apart`, without the answers of years.
 */
function countEarly(one: CardProgress, other: CardProgress, apart: boolean) {
  const [more, fewer] = [answersIn(one), answersIn(other)].sort(
    (a, b) => b.early.length - a.early.length,
  ) as [ReturnType<typeof answersIn>, ReturnType<typeof answersIn>]
  const timed = apart ? 0 : without(fewer.timed, more.timed).length
  return Math.max(fewer.early.length, more.early.length - timed)
}

/** Whether the progress on one device has answers that another one lacks. */
export function hasMoreAnswers(here: CardProgress, there: CardProgress, apart: boolean) {
  const [mine, theirs] = [answersIn(here), answersIn(there)]
  if (without(mine.timed, theirs.timed).length) return true
  return theirs.timed.length > 0 && countEarly(here, there, apart) > theirs.early.length
}

/**
 * The progress with a card that was answered on two devices: as if all answers had been given on one, in this order.
 * It is later than both, so that it replaces them.
 */
export function withAllAnswers(
  one: CardProgress,
  other: CardProgress,
  setting: UserSetting,
  apart: boolean,
) {
  const isLater = (one.lastUpdate ?? 0) > (other.lastUpdate ?? 0)
  const [before, latest] = isLater ? [other, one] : [one, other]
  const base = answersIn(before).early.length > answersIn(latest).early.length ? before : latest
  const { timed, ...known } = answersIn(base)
  const early = known.early.slice(0, countEarly(one, other, apart))
  const missing = without(answersIn(base === latest ? before : latest).timed, timed)
  const all = [...timed, ...missing].sort((a, b) => a.time - b.time)
  // The box follows already from those that were known without their time.
  const moves = missing.slice(known.early.length - early.length)
  // A wrong answer takes the card back to the first box, wherever it was.
  const isCertain = all.some(({ result }) => result === AnswerResult.wrong)
  const next = CardProgress.copy(latest, {
    difficultyLevel: latest.difficultyLevel || before.difficultyLevel,
    languageId: latest.languageId || before.languageId,
    boxNum: (isCertain ? all : moves).reduce(
      (boxNum, { result }) => boxAfter(boxNum, result),
      isCertain ? 1 : base.boxNum,
    ),
    history: [...early, ...all].map(({ result }) => result),
    answerTimes: [...early, ...all].map(({ time }) => time),
    gamesPlayed: [...new Set([...before.gamesPlayed, ...latest.gamesPlayed])],
    lastUpdate: justAfter(latest.lastUpdate),
  })
  if (latest.reviewDate <= 0) return next
  const { reviewDate } = before
  return scheduleReview(CardProgress.copy(next, { reviewDate }), setting, lastDayOf(next))
}

/** The day of the last answer. A time after the last change comes from a clock that was ahead. */
export function lastDayOf({ answerTimes, lastUpdate = 0 }: CardProgress) {
  return Day.start(Math.min(answerTimes.at(-1) || lastUpdate, lastUpdate))
}

/** Sets the next review, according to the learner's interval for the box. */
export const scheduleReview = (
  progress: CardProgress,
  setting: UserSetting,
  from = Day.start(Date.now()),
) => withReviewDate(progress, Day.add(from, reviewDays(setting, progress.boxNum)))

export function withReviewDate(progress: CardProgress, reviewDate: number) {
  const before = progress.reviewDate
  return CardProgress.copy(progress, {
    reviewDate,
    oldReviewDateString: before > 0 ? formatDate(before) : progress.oldReviewDateString,
    newReviewDateString: formatDate(reviewDate),
  })
}

/** The topic that contains the card's box. */
export const boxTopicId = ({ realParentId, parentId }: CardProgress) =>
  Number(realParentId ?? 0) > 0 ? realParentId : parentId

/** The last five results, the oldest first. Missing ones are undefined. */
export function latestResults(progress?: CardProgress): (number | undefined)[] {
  const latest = progress?.history.slice(-5) ?? []
  return Array.from({ length: 5 }, (_, index) => latest[index])
}
