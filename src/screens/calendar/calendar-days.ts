import { Day } from '../../../shared/basics/day'

/** The midnights of the six weeks around a month, starting on a Monday. */
export function daysAround(month: number) {
  const first = startOfMonth(month)
  const weekday = (new Date(first).getDay() + 6) % 7
  return Array.from({ length: 42 }, (_, position) => Day.add(first, position - weekday))
}

export function addMonths(time: number, months: number) {
  const date = new Date(startOfMonth(time))
  return date.setMonth(date.getMonth() + months)
}

export function startOfMonth(time: number) {
  const date = new Date(time)
  return new Date(date.getFullYear(), date.getMonth()).getTime()
}
