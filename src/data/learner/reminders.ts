import { settings } from '../../core/settings'
import { type Notice, NoticeKind, notifications } from '../../device/notifications'
import { Day } from '../../model/basics/day'
import { AppConstants, EditionConfig } from '../../model/edition'
import { text } from '../../texts'
import { Turns } from '../sync/turns'
import type { DayTable } from './days'

/** Longer than the longest review interval that learners can choose. */
const daysAhead = 366

const turns = new Turns()

/** Schedules one reminder for each coming day that has reviews, at the chosen hour. */
export function updateReminders(days: DayTable, signal: AbortSignal): Promise<void> {
  return turns.take(async () => {
    if (!notifications.areHere || signal.aborted) return
    const notices = await coming(days)
    // If the learner has changed meanwhile, the next update sets the new learner's reminders.
    if (!signal.aborted) await notifications.replaceAll(NoticeKind.review, notices)
  })
}

/** Asks for permission to notify, once there is something to be notified about. */
export function expectNotices() {
  if (settings().pushSetting === AppConstants.pushOn) {
    notifications.askPermission().catch(console.warn)
  }
}

async function coming(days: DayTable) {
  const { hourPush, pushSetting } = settings()
  if (pushSetting !== AppConstants.pushOn) return []
  const tomorrow = Day.add(Date.now(), 1)
  const reviews = await days.reviews(tomorrow, Day.add(tomorrow, daysAhead))
  return [...reviews].map(
    ([day, count]): Notice => ({
      kind: NoticeKind.review,
      time: new Date(day).setHours(hourPush, 0, 0, 0),
      isHour: true,
      title: text('questionsDueToday', count),
      text: EditionConfig.appName,
      data: { view: AppConstants.reminderView, date: day },
    }),
  )
}
