import { Day } from '../basics/day'
import type { CardProgress, UserSetting } from '../records'
import { reviewDays } from './settings'

/** The big button offers this many reviews a day. Whoever wants more finds the others in the calendar. */
export const reviewsPerDay = 30

/** How many of them may belong to passages, which take longer. A longer passage is the only one of its day. */
export const passageQuestionsPerDay = 10

const fewestNew = 3

/** How many days may have nothing but reviews. */
const daysOfReviewsOnly = { fewest: 2, most: 5 }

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
  /** The number of different questions answered today, reviewed ones included. */
  readonly practised: number
  /** On how many of the last days with practice nothing new was asked. */
  readonly daysOfReviews: number
}

/** Whether so few reviews are due that new questions fill up their game. */
const areFew = (due: number, gameSize: number) => due < gameSize / 2

/**
 * Whether new questions have their turn although many reviews are due. Otherwise, who has time for one game a
 * day would hardly see any. The more reviews wait, the more days belong to them.
 */
function isTimeForNew({ due, daysOfReviews }: DueReviews, gameSize: number) {
  const { fewest, most } = daysOfReviewsOnly
  return daysOfReviews >= Math.min(Math.max(due / gameSize, fewest), most)
}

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
  const { due, reviewed, passages, practised } = reviews
  const asked =
    due - countQuestions(passages) + passagesForToday(passages, reviews, gameSize).length
  if (asked === 0 || reviewed >= reviewsPerDay) return 'over'
  if (areFew(due, gameSize)) return 'last'
  return practised === reviewed && isTimeForNew(reviews, gameSize) ? 'last' : 'first'
}

/** How many reviews of a day are left over when the others fill whole games. */
export function leftOver({ due, reviewed }: DueReviews, gameSize: number) {
  const left = (due + reviewed) % gameSize
  return areFew(left, gameSize) ? left : 0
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
