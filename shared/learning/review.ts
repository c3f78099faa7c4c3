import { Day, dayMs, formatDate } from '../basics/day'
import { justAfter } from '../basics/merge'
import { type Card, CardProgress, type UserSetting } from '../records'
import { AnswerResult, lastBox } from '../records/codes'
import type { Id } from '../records/fields'
import { reviewDays } from './settings'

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

/** How far ahead of the service's clock answers may be. Devices correct later ones before they send them. */
export const mostAheadMs = dayMs

/** The results of the answers by their times. Without a time, the place in the list serves as one. */
const resultsOf = ({ answerTimes, history }: CardProgress) =>
  new Map(history.map((result, at) => [answerTimes[at] || at + 1, result]))

const byTime = ([one]: readonly [number, unknown], [other]: readonly [number, unknown]) =>
  one - other

const latestOf = (results: ReadonlyMap<number, unknown>) => Math.max(0, ...results.keys())

/**
 * Joins two records of a card by putting their answers together, in the order of their times. The box and the next
 * review follow from these. Returns `other` itself if it has everything.
 */
export function joined(one: CardProgress, other: CardProgress, setting: UserSetting): CardProgress {
  const [mine, theirs] = [resultsOf(one), resultsOf(other)]
  // Of a card that was never answered, such as a looked-up word, only the next review is known.
  if (!mine.size && !theirs.size) return timeOf(one) > timeOf(other) ? one : other
  const results = new Map([...mine, ...theirs].sort(byTime))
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
  const last = answers.at(-1)!
  const history = answers.map(({ right }) => resultOf(right))
  const next = CardProgress.copy(card, {
    answerTimes: answers.map(({ time }) => time),
    history,
    gamesPlayed: gamesAfter(card, answers),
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

/** The box of a card after these results, the oldest first. */
const boxOf = (history: readonly number[]) => history.reduce(boxAfter, 1)

/** A right answer moves the card up one box, a wrong one back to the first. */
export const boxAfter = (boxNum: number, result: number) => {
  if (result === AnswerResult.right) return Math.min(boxNum + 1, lastBox)
  return result === AnswerResult.wrong ? 1 : boxNum
}

/** A part of a minute. By it, the times that two devices choose for their answers differ. */
const anyMoment = () => Math.floor(Math.random() * 60_000)

/** The time of an answer that was given after `latest`, although the clock may have been set back since. */
export const timeAfter = (latest: number, time: number) =>
  time > latest ? time : latest + 1 + anyMoment()

/**
 * The record without answers from the future: they were given while the clock was ahead, the last one not later than
 * `now`. The clock may still be ahead.
 */
export function withRightTimes(card: CardProgress, now: number, setting: UserSetting) {
  const latest = now + mostAheadMs
  const aheadMs = Math.max(Date.now(), ...card.answerTimes) - now + anyMoment()
  let last = 0
  const answerTimes = card.answerTimes.map(time => {
    const given = time > latest ? timeAfter(last, time - aheadMs) : time
    // The service would refuse a later one.
    last = given > latest ? last + 1 : given
    return last
  })
  // Later than any change that may be on its way to the service without this one.
  const next = CardProgress.copy(card, { answerTimes, lastUpdate: latest })
  return card.reviewDate > 0 ? scheduleReview(next, setting, Day.start(last || now)) : next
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
