import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import { EditionConfig } from '../../../shared/editions/config'
import { text } from '../../../shared/texts'
import { settings } from '../../core/settings'
import { type LocalNotification, NotificationKind, notifications } from '../../device/notifications'
import { Mutex } from '../sync/mutex'
import type { Days } from './days'

/** Longer than the longest review interval that learners can choose. */
const daysAhead = 366
/** iOS keeps 64 notifications of an app. */
const most = 60

const mutex = new Mutex()

/**
 * Schedules one reminder for each day on which reviews are due, at the chosen hour. Today's stays until the learner
 * has reviewed something.
 */
export function updateReminders(days: Days, signal: AbortSignal): Promise<void> {
  return mutex.runExclusive(async () => {
    if (!notifications.areHere || signal.aborted) return
    const reminders = await coming(days)
    // If the learner has changed meanwhile, the next update sets the new learner's reminders.
    if (!signal.aborted) await notifications.replaceAll(NotificationKind.review, reminders)
  })
}

/** Asks for permission to notify, once there is something to be notified about. */
export function askToNotify() {
  if (settings().pushSetting === AppConstants.pushOn) {
    notifications.askPermission().catch(console.warn)
  }
}

/** What is due by then, if nothing is practised before: the same number as the home screen will show. */
async function coming(days: Days) {
  const { hourPush, pushSetting } = settings()
  if (pushSetting !== AppConstants.pushOn) return []
  const today = Day.start(Date.now())
  const last = Day.add(today, daysAhead)
  const [reviews, studied] = await Promise.all([days.reviews(today, last), days.studied(today)])
  const hasReviewed = Boolean(studied.get(today)?.reviewed)
  const reminders: LocalNotification[] = []
  let due = 0
  for (let day = today; day <= last && reminders.length < most; day = Day.add(day, 1)) {
    due += reviews.get(day) ?? 0
    const time = new Date(day).setHours(hourPush, 0, 0, 0)
    const isOver = time <= Date.now() || (day === today && hasReviewed)
    if (due > 0 && !isOver) reminders.push(reminderOf(day, due, time))
  }
  return reminders
}

const reminderOf = (day: number, due: number, time: number): LocalNotification => ({
  kind: NotificationKind.review,
  time,
  isHour: true,
  title: text('questionsDueToday', due),
  text: EditionConfig.appName,
  data: { view: AppConstants.reminderView, date: day },
})
