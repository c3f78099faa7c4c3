import { Day, formatDate } from '../basics/day'
import { laterThan } from '../basics/merge'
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

/** A right answer moves the card up one box, a wrong one back to the first. */
export function afterAnswer(progress: CardProgress, answer: AnswerOutcome, now = Date.now()) {
  const { result, gameType, keepsResult = true } = answer
  // The study game only shows cards, so it doesn't change their progress.
  if (gameType === GameType.study) return progress
  const next = CardProgress.copy(progress, { lastUpdate: laterThan(progress.lastUpdate, now) })
  const { gamesPlayed } = next
  if (result === AnswerResult.right) {
    if (next.boxNum < lastBox && !gamesPlayed.includes(gameType)) gamesPlayed.push(gameType)
  } else if (result === AnswerResult.wrong) {
    const played = gamesPlayed.indexOf(gameType)
    if (played >= 0) gamesPlayed.splice(played, 1)
  }
  next.boxNum = boxAfter(next.boxNum, result)
  if (keepsResult) next.history.push(result)
  return next
}

const boxAfter = (boxNum: number, result: number | undefined) => {
  if (result === AnswerResult.right) return Math.min(boxNum + 1, lastBox)
  return result === AnswerResult.wrong ? 1 : boxNum
}

/** The progress with a card after the answers `since`, which were given without knowing those `before`. */
export function continued(before: CardProgress, since: CardProgress, setting: UserSetting) {
  const { difficultyLevel, languageId } = before
  const hasReview = since.reviewDate > 0
  const next = CardProgress.copy(since, {
    difficultyLevel,
    languageId,
    boxNum: since.history.reduce<number>(boxAfter, before.boxNum),
    history: [...before.history, ...since.history],
    gamesPlayed: [...new Set([...before.gamesPlayed, ...since.gamesPlayed])],
    reviewDate: hasReview ? before.reviewDate : since.reviewDate,
  })
  return hasReview ? scheduleReview(next, setting, Day.start(since.lastUpdate ?? 0)) : next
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
