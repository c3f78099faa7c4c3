/*
 * Keeps a bot schedule per logged-in learner in the device's preferences: `renewSchedule` reads
 * it, lets the pure `scheduleAfter` compute the next one and writes that back.
 */
import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import { parseJson } from '../../../shared/records/json'
import { isLoggedIn, userId } from '../../core/session'
import { preferences } from '../../device/preferences'

/** When the next challenge of a bot is due, and how many are left. */
export interface Schedule {
  readonly time: number
  readonly count: number
  readonly status: number
  readonly afterDay: number
}

/** Computes the schedule after the learner has played a challenge. */
export function scheduleAfter(stored: Partial<Schedule>, now: number): Schedule {
  const { time = 0, count = 0, status = 0, afterDay = 0 } = stored
  const fresh = { time: now + 10 * AppConstants.minuteMs, count: 1, status: 0, afterDay: 3 }
  const isToday = (time: number) => Day.isSame(time, now)
  if (isToday(time)) {
    if (count <= 0) return { ...fresh, time, count: 0, status }
    // A time still ahead stays; one that has passed moves to ten minutes from now.
    return { ...fresh, count, time: time < now ? fresh.time : time }
  }
  const days = Day.between(time, now)
  // With `afterDay` 3, yesterday's count is kept, as 1 < 3, but one from five days ago isn't.
  // Without a stored `afterDay`, 0 applies and nothing is kept.
  const isKept = days > 0 && days < afterDay && isToday(fresh.time)
  if (!isKept) return fresh
  return count > 0 ? { ...fresh, count } : { ...fresh, count: 0, status: 1 }
}

export async function renewSchedule(now: number): Promise<void> {
  if (!isLoggedIn()) return
  const key = `${userId()}_auto_create_challenge` as const
  const stored = parseJson(await preferences.get(key))
  // Anything but an object counts as nothing stored, which gives a fresh schedule.
  const known = typeof stored === 'object' && stored !== null ? stored : {}
  await preferences.set(key, JSON.stringify(scheduleAfter(known, now)))
}
