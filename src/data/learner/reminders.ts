import { settings } from '../../core/settings'
import { NoticeKind, notifications } from '../../device/notifications'
import { Day } from '../../model/basics/day'
import { AppConstants, EditionConfig } from '../../model/edition'
import { text } from '../../texts'
import { Turns } from '../sync/turns'
import type { DayTable } from './days'

/** Even the longest interval that people choose lies within it. */
const daysAhead = 366

const turns = new Turns()

/** Makes the reminders fit what is due: one for each coming day that has reviews, at the chosen hour. */
export function updateReminders(days: DayTable, signal: AbortSignal): Promise<void> {
  return turns.take(async () => {
    if (!notifications.areHere || signal.aborted) return
    const notices = await coming(days)
    // The next person's reminders follow in a turn of their own.
    if (!signal.aborted) await notifications.replaceAll(NoticeKind.review, notices)
  })
}

/** Lets the learner allow notices at the moment in which there is something to wait for. */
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
  return [...reviews].map(([day, count]) => ({
    kind: NoticeKind.review,
    time: new Date(day).setHours(hourPush, 0, 0, 0),
    title: text('questionsDueToday', count),
    text: EditionConfig.appName,
    data: { view: AppConstants.reminderView, date: day },
  }))
}
