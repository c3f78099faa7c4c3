import { Day } from '../basics/day'

/**
 * The device's time zones: since when it has had which offset from UTC, in milliseconds. The latest is
 * the last.
 */
export type TimeZones = readonly (readonly [since: number, offset: number])[]

/** Adds the device's present time zone if it has changed. */
export function withPresentZone(zones: TimeZones, now = Date.now()): TimeZones {
  // Entries in the future come from a wrong clock.
  const past = zones.filter(([since]) => since <= now)
  const offset = -new Date(now).getTimezoneOffset() * 60_000
  return past.at(-1)?.[1] === offset ? past : [...past, [now, offset]]
}

/** Midnight in UTC on a date, which is given by its midnight in the present zone. */
function utcOf(date: number) {
  const day = new Date(date)
  return Date.UTC(day.getFullYear(), day.getMonth(), day.getDate())
}

/** The offset from UTC where this is a midnight. */
export const offsetAt = (midnight: number) => utcOf(Day.ofMidnight(midnight)) - midnight

/** The midnight of a date where the offset from UTC is this one. */
export const midnightIn = (offset: number, date: number) => utcOf(date) - offset

/** The date of a time where the offset from UTC is this one, as its midnight in the present zone. */
export function dateIn(offset: number, time: number): number {
  const date = new Date(time + offset)
  return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()).getTime()
}

/** The date where the learner was at this time, as its midnight in the present zone. */
export function dateAt(time: number, zones: TimeZones): number {
  const next = zones.findIndex(([since]) => since > time)
  // What was before the first entry isn't known, so it counts as in the present zone.
  return next > 0 ? dateIn(zones[next - 1]![1], time) : Day.start(time)
}
