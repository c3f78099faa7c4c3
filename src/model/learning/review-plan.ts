import { Day } from '../basics/day'
import type { CardProgress, UserSetting } from '../records'
import { reviewDays } from './settings'

/** The maximum number of reviews per day. After a break, the others are moved to the following days. */
export const reviewsPerDay = 30

const roomAfter = (reviewed: number) => Math.max(reviewsPerDay - reviewed, 0)

/**
 * Spreads the reviews over the days. `due` has the number of cards that are due on each day from
 * today, and `reviewed` the number of reviews already done today. Returns the number of reviews for
 * each day, by its midnight.
 */
export function spreadReviews(due: ReadonlyMap<number, number>, today: number, reviewed: number) {
  const spread = new Map<number, number>()
  const dueDays = [...due.keys()].filter(day => day > today).sort((a, b) => a - b)
  let waiting = 0
  let room = roomAfter(reviewed)
  for (let day: number | undefined = today; day !== undefined; ) {
    if (day === dueDays[0]) dueDays.shift()
    waiting += due.get(day) ?? 0
    const count = Math.min(waiting, room)
    if (count > 0) spread.set(day, count)
    waiting -= count
    room = reviewsPerDay
    day = waiting > 0 ? Day.add(day, 1) : dueDays[0]
  }
  return spread
}

/**
 * The reviews of a day, the most urgent first. For today, this includes the cards that are due but
 * would be moved to later days, since the learner may do them now.
 */
export function reviewsOf(
  day: number,
  due: readonly CardProgress[],
  settings: UserSetting,
  today: number,
  reviewed: number,
): CardProgress[] {
  let waiting = byUrgency(due, settings, today)
  let room = roomAfter(reviewed)
  for (let date = today; date < day; date = Day.add(date, 1)) {
    const next = Day.add(date, 1)
    const asked = new Set(waiting.filter(({ reviewDate }) => reviewDate < next).slice(0, room))
    const left = waiting.filter(progress => !asked.has(progress))
    waiting = byUrgency(left, settings, next)
    room = reviewsPerDay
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
