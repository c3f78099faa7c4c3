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

/**
 * The times at which it was this date where the learner was. After a flight, these can be two periods,
 * or a day that is longer or shorter than others. The date is given by its midnight in the present zone.
 */
export function periodsOf(midnight: number, zones: TimeZones): [from: number, until: number][] {
  const date = new Date(midnight)
  const inUtc = Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())
  const here: [number, number] = [midnight, Day.add(midnight, 1)]
  // What was before the first entry isn't known, so it counts as in the present zone.
  const all = [[0, undefined] as const, ...zones]
  return all.flatMap(([since, offset], index): [number, number][] => {
    const isPresent = offset === undefined || index === all.length - 1
    const [from, until] = isPresent ? here : [inUtc - offset, inUtc - offset + 86_400_000]
    const first = Math.max(from, since)
    const end = Math.min(until, all[index + 1]?.[0] ?? until)
    return first < end ? [[first, end]] : []
  })
}
