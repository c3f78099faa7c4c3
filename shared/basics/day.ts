const hourMs = 3_600_000
/** The usual length of a day. Where it matters that the clock is set forward or back, use `Day.add`. */
export const dayMs = 24 * hourMs

/** Calendar days of the device's time zone, for times in milliseconds. */
export const Day = {
  /** The midnight at the start of a day. */
  start(time: number) {
    return new Date(time).setHours(0, 0, 0, 0)
  },

  /** The midnight after this number of days, also across clock changes. */
  add(time: number, days: number) {
    const date = new Date(Day.start(time))
    // Some days begin at one o'clock, since summer time skips their first hour. Elsewhere, it skips the last.
    return Day.start(date.setDate(date.getDate() + days))
  },

  /** The number of midnights between two times. */
  between(from: number, to: number) {
    return Math.round((Day.start(to) - Day.start(from)) / dayMs)
  },

  isSame(a: number, b: number) {
    return Day.start(a) === Day.start(b)
  },

  /**
   * The midnight here of a date that was stored as its midnight in any time zone. Nearly all zones are
   * less than 11 hours behind UTC and at most 13 hours ahead of it.
   */
  ofMidnight(time: number) {
    if (Day.start(time) === time) return time
    const date = new Date(time + 13 * hourMs)
    return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()).getTime()
  },

  /** The day as a number that can be sorted, like 20240305. */
  number(time: number) {
    const date = new Date(time)
    return date.getFullYear() * 10_000 + (date.getMonth() + 1) * 100 + date.getDate()
  },

  /** The midnight of a day, from its number. */
  ofNumber(number: number) {
    return new Date(
      Math.trunc(number / 10_000),
      (Math.trunc(number / 100) % 100) - 1,
      number % 100,
    ).getTime()
  },
}

const twoDigits = (number: number) => String(number).padStart(2, '0')

/** Formats a date like 05/03/2024. Returns an empty text if there is no time. */
export function formatDate(time: number | undefined) {
  if (time === undefined) return ''
  const date = new Date(time)
  return `${twoDigits(date.getDate())}/${twoDigits(date.getMonth() + 1)}/${date.getFullYear()}`
}

/** Formats a time like 09:30. */
export function formatClock(time: number) {
  const date = new Date(time)
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}

/** Formats a date and time like 09:30 05/03/2024. Returns an empty text if there is no time. */
export function formatDateTime(time: number | undefined) {
  return time === undefined ? '' : `${formatClock(time)} ${formatDate(time)}`
}

/** Formats seconds like 02:05. */
export function formatMinutesSeconds(seconds: number) {
  return `${twoDigits(Math.trunc(seconds / 60))}:${twoDigits(Math.trunc(seconds % 60))}`
}
