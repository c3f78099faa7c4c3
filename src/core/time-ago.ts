import { formatClock, formatDate } from '../../shared/basics/day'
import { perLanguage, text } from '../../shared/texts'

/** How long ago something happened, like "5m ago"; after a day the date, like "05/03-09:30". */
export const timeAgo = (time: number, now = Date.now()) =>
  elapsed(time, now) ?? `${formatDate(time).slice(0, 5)}-${formatClock(time)}`

/** The same, with a date that reads like "Dec 19 at 15:40". */
export const timeAgoLong = (time: number, now = Date.now()) =>
  elapsed(time, now) ??
  `${formatDayAndMonth(time)} ${text('at').toLowerCase()} ${formatClock(time)}`

/** Formats a date like "Dec 19", in the order of the learner's language. */
export function formatDayAndMonth(time: number) {
  const date = new Date(time)
  return daysAndMonths().format(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()))
}

/** A formatter keeps the device's time zone from when it was made, so this one only gets dates. */
const daysAndMonths = perLanguage(
  code => new Intl.DateTimeFormat(code, { day: 'numeric', month: 'short', timeZone: 'UTC' }),
)

function elapsed(time: number, now: number) {
  const seconds = Math.trunc((now - time) / 1000)
  if (seconds > 86_400) return undefined
  if (seconds <= 60) return text('timeAgo', text('seconds', Math.max(seconds, 1)))
  const minutes = Math.trunc(seconds / 60)
  return text(
    'timeAgo',
    minutes > 60 ? text('hours', Math.trunc(minutes / 60)) : text('minutes', minutes),
  )
}
