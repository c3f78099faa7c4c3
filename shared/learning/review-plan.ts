import { Day } from '../basics/day'
import type { CardProgress, UserSetting } from '../records'
import { reviewDays } from './settings'

/** The big button offers this many reviews a day. Whoever wants more finds the others in the calendar. */
export const reviewsPerDay = 30

/** How many of them may belong to passages, which take longer. A longer passage is the only one of its day. */
export const passageQuestionsPerDay = 10

const fewestNew = 3

/**
 * The number of new questions for a day. Since each brings more reviews, there are fewer while more reviews
 * wait than a day has room for: half as many if these would fill another game.
 */
export const newPerDay = (usual: number, waiting: number) =>
  Math.max(Math.ceil(usual / (1 + waiting / usual)), Math.min(usual, fewestNew))

interface Passage {
  /** The number of its questions. */
  readonly questions: number
}

export const countQuestions = (passages: readonly Passage[]) =>
  passages.reduce((sum, { questions }) => sum + questions, 0)

/** The reviews of a day. A passage counts by its questions. */
export interface DueReviews {
  /** The number of all questions that are due. */
  readonly due: number
  /** The passages among them. */
  readonly passages: readonly Passage[]
  /** The number of reviews that are done. */
  readonly reviewed: number
  /** The number of questions about passages that were answered, also about new ones. */
  readonly read: number
}

/** Whether so few reviews are due that new questions come first. A game of two questions is none. */
const areFew = (due: number, gameSize: number) => due < gameSize / 2

/** The passages among the due questions that the big button still offers today. */
export function passagesForToday<T extends Passage>(
  passages: readonly T[],
  { due, read }: Pick<DueReviews, 'due' | 'read'>,
  gameSize: number,
): readonly T[] {
  if (areFew(due, gameSize)) return passages
  let asked = read
  return passages.filter(({ questions }) => {
    const hasRoom = asked === 0 || asked + questions <= passageQuestionsPerDay
    if (hasRoom) asked += questions
    return hasRoom
  })
}

/** When the big button offers the reviews of today: before new questions, after them, or not any more. */
export function turnOfReviews(reviews: DueReviews, gameSize: number) {
  const { due, reviewed, passages } = reviews
  const asked =
    due - countQuestions(passages) + passagesForToday(passages, reviews, gameSize).length
  if (asked === 0 || reviewed >= reviewsPerDay) return 'over'
  return areFew(due, gameSize) ? 'last' : 'first'
}

/**
 * Sorts by how late a card is in relation to its interval. Five days late is urgent after an interval
 * of one day, but not after several weeks.
 */
export function byUrgency(due: readonly CardProgress[], settings: UserSetting, day: number) {
  const lateness = ({ boxNum, reviewDate }: CardProgress) =>
    Day.between(reviewDate, day) / reviewDays(settings, boxNum)
  return due
    .map(progress => ({ progress, lateness: lateness(progress) }))
    .sort((a, b) => b.lateness - a.lateness || a.progress.boxNum - b.progress.boxNum)
    .map(({ progress }) => progress)
}
