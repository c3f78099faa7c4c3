import { Day } from '../basics/day'
import type { CardProgress, UserSetting } from '../records'
import { reviewDays } from './settings'

/** A day asks for no more reviews than this. After a holiday the rest waits for the days that follow. */
export const reviewsPerDay = 30

const roomAfter = (reviewed: number) => Math.max(reviewsPerDay - reviewed, 0)

/**
 * How many reviews each day asks for, by its midnight. `due` tells for how many cards each day from today
 * on is the one planned for them, and `reviewed` how many reviews today has seen already.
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
 * The reviews of a day, the most urgent first, out of all that are due by its end. Today has all that are
 * left, since the learner may go on after those that it asks for.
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
 * What is forgotten most likely comes first: a card that should have come after a day and is five days
 * late, long before one that was known for weeks.
 */
function byUrgency(due: readonly CardProgress[], settings: UserSetting, day: number) {
  const lateness = ({ boxNum, reviewDate }: CardProgress) =>
    Day.between(reviewDate, day) / reviewDays(settings, boxNum)
  return due
    .map(progress => ({ progress, lateness: lateness(progress) }))
    .sort((a, b) => b.lateness - a.lateness || a.progress.boxNum - b.progress.boxNum)
    .map(({ progress }) => progress)
}
