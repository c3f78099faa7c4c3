import { Day } from '../basics/day'
import type { CardProgress, UserSetting } from '../records'
import { reviewDays } from './settings'

/** The maximum number of questions to review per day. After a break, the others are moved to the following days. */
export const reviewsPerDay = 30

/** How many of them may belong to texts, which take longer. A longer text is the only one of its day. */
export const textQuestionsPerDay = 10

/**
 * The number of new questions for a day. Since each brings more reviews, there are fewer while reviews
 * are late, and none if these would fill several days.
 */
export function newPerDay(usual: number, late: number) {
  const daysLate = Math.floor(late / reviewsPerDay)
  return daysLate > 3 ? 0 : Math.ceil(usual / (1 + daysLate))
}

/** A text to review. */
export interface DueText {
  readonly progress: CardProgress
  /** The number of its questions. */
  readonly questions: number
}

/** The texts to review on each day, by its midnight. */
export type TextPlan = ReadonlyMap<number, readonly DueText[]>

/**
 * Spreads the texts over the days from today, the oldest first. `read` is the number of questions in the
 * texts that were read today.
 */
export function planTexts(due: readonly DueText[], today: number, read: number): TextPlan {
  const dayOf = ({ progress }: DueText) => Math.max(Day.start(progress.reviewDate), today)
  const plan = new Map<number, readonly DueText[]>()
  const waiting = due.toSorted((a, b) => a.progress.reviewDate - b.progress.reviewDate)
  let asked = read
  for (let day = today; waiting.length; asked = 0) {
    const texts: DueText[] = []
    for (let text = waiting[0]; text && dayOf(text) <= day; text = waiting[0]) {
      if (asked > 0 && asked + text.questions > textQuestionsPerDay) break
      asked += text.questions
      texts.push(text)
      waiting.shift()
    }
    if (texts.length) plan.set(day, texts)
    if (waiting.length) day = Math.max(Day.add(day, 1), dayOf(waiting[0]!))
  }
  return plan
}

export const countQuestions = (texts: readonly DueText[] = []) =>
  texts.reduce((sum, { questions }) => sum + questions, 0)

/** The number of short questions that a day has room for, besides its texts. */
const roomFor = (day: number, texts: TextPlan, reviewed = 0) =>
  Math.max(reviewsPerDay - reviewed - countQuestions(texts.get(day)), 0)

/**
 * Spreads the reviews over the days. `due` has the number of short questions that are due on each day
 * from today, and `reviewed` the number of questions already reviewed today. Returns the number of
 * questions for each day, by its midnight.
 */
export function spreadReviews(
  due: ReadonlyMap<number, number>,
  texts: TextPlan,
  today: number,
  reviewed: number,
) {
  const spread = new Map<number, number>()
  const days = [...due.keys(), ...texts.keys()].filter(day => day > today).sort((a, b) => a - b)
  let waiting = 0
  let room = roomFor(today, texts, reviewed)
  for (let day: number | undefined = today; day !== undefined; ) {
    while (days[0]! <= day) days.shift()
    waiting += due.get(day) ?? 0
    const count = Math.min(waiting, room)
    const questions = count + countQuestions(texts.get(day))
    if (questions > 0) spread.set(day, questions)
    waiting -= count
    day = waiting > 0 ? Day.add(day, 1) : days[0]
    if (day !== undefined) room = roomFor(day, texts)
  }
  return spread
}

/**
 * The short questions to review on a day, the most urgent first. For today, this includes those that
 * are due but would be moved to later days, since the learner may do them now.
 */
export function reviewsOf(
  day: number,
  due: readonly CardProgress[],
  texts: TextPlan,
  settings: UserSetting,
  today: number,
  reviewed: number,
): CardProgress[] {
  let waiting = byUrgency(due, settings, today)
  let room = roomFor(today, texts, reviewed)
  for (let date = today; date < day; date = Day.add(date, 1)) {
    const next = Day.add(date, 1)
    const asked = new Set(waiting.filter(({ reviewDate }) => reviewDate < next).slice(0, room))
    const left = waiting.filter(progress => !asked.has(progress))
    waiting = byUrgency(left, settings, next)
    room = roomFor(next, texts)
  }
  return day > today ? waiting.slice(0, room) : waiting
}

/**
 * Sorts by how late a card is in relation to its interval. Five days late is urgent after an interval
 * of one day, but not after several weeks.
 */
function byUrgency(due: readonly CardProgress[], settings: UserSetting, day: number) {
  const lateness = ({ boxNum, reviewDate }: CardProgress) =>
    Day.between(reviewDate, day) / reviewDays(settings, boxNum)
  return due
    .map(progress => ({ progress, lateness: lateness(progress) }))
    .sort((a, b) => b.lateness - a.lateness || a.progress.boxNum - b.progress.boxNum)
    .map(({ progress }) => progress)
}
