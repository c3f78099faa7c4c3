import { Day } from '../basics/day'
import type { CardProgress, UserSetting } from '../records'
import { reviewDays } from './settings'

/** The big button offers this many reviews a day. Whoever wants more finds the others in the calendar. */
export const reviewsPerDay = 30

/** How many of them may belong to texts, which take longer. A longer text is the only one of its day. */
export const textQuestionsPerDay = 10

const fewestNew = 3

/**
 * The number of new questions for a day. Since each brings more reviews, there are fewer while more reviews
 * wait than a day has room for: half as many if these would fill another game.
 */
export const newPerDay = (usual: number, waiting: number) =>
  Math.max(Math.ceil(usual / (1 + waiting / usual)), Math.min(usual, fewestNew))

interface Text {
  /** The number of its questions. */
  readonly questions: number
}

export const countQuestions = (texts: readonly Text[]) =>
  texts.reduce((sum, { questions }) => sum + questions, 0)

/** The reviews of a day. A text counts by its questions. */
export interface DueReviews {
  /** The number of all questions that are due. */
  readonly due: number
  /** The texts among them. */
  readonly texts: readonly Text[]
  /** The number of reviews that are done. */
  readonly reviewed: number
  /** The number of questions about texts that were answered, also about new ones. */
  readonly read: number
}

/** Whether so few reviews are due that new questions come first. A game of two questions is none. */
const areFew = (due: number, gameSize: number) => due < gameSize / 2

/** The texts among the due questions that the big button still offers today. */
export function textsForToday<T extends Text>(
  texts: readonly T[],
  { due, read }: Pick<DueReviews, 'due' | 'read'>,
  gameSize: number,
): readonly T[] {
  if (areFew(due, gameSize)) return texts
  let asked = read
  return texts.filter(({ questions }) => {
    const hasRoom = asked === 0 || asked + questions <= textQuestionsPerDay
    if (hasRoom) asked += questions
    return hasRoom
  })
}

/** When the big button offers the reviews of today: before new questions, after them, or not any more. */
export function turnOfReviews(reviews: DueReviews, gameSize: number) {
  const { due, reviewed, texts } = reviews
  const asked = due - countQuestions(texts) + textsForToday(texts, reviews, gameSize).length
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
