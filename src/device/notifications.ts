import { Day } from '../../shared/basics/day'
import { isPhoneApp, platform } from './platform'
import { push } from './push'

/**
 * Returns the module, not the plug-in: a promise never resolves with a plug-in, since it treats `then`
 * as a native method.
 */
const load = () => import('@capacitor/local-notifications')

/** There is at most one notification of each kind per day; a new one replaces the old one. */
export const NoticeKind = { review: 1, botChallenge: 2, waitingChallenge: 3 } as const
export type NoticeKind = (typeof NoticeKind)[keyof typeof NoticeKind]

export interface Notice {
  kind: NoticeKind
  time: number
  /** Whether the time is an hour of the day, which is another instant after a flight. */
  isHour?: true
  title: string
  text: string
  /** Passed to `onTap` when the learner taps the notification. */
  data?: object
}

const idOf = (time: number, kind: NoticeKind) => Day.number(time) * 10 + kind

/**
 * iOS can wait for an hour of the day. Android only knows instants, so the app schedules its reminders
 * again when it notices another time zone.
 */
function scheduleOf({ time, isHour }: Notice) {
  if (!isHour || platform() !== 'ios') return { at: new Date(time), allowWhileIdle: true }
  const date = new Date(time)
  return {
    on: {
      year: date.getFullYear(),
      month: date.getMonth() + 1,
      day: date.getDate(),
      hour: date.getHours(),
      minute: date.getMinutes(),
      second: 0,
    },
  }
}

const toPlugin = (notice: Notice) => ({
  id: idOf(notice.time, notice.kind),
  title: notice.title,
  body: notice.text,
  smallIcon: 'local_notification',
  schedule: scheduleOf(notice),
  extra: notice.data && JSON.stringify(notice.data),
})

/** Scheduled notifications, which appear even if the app is closed. Not available in browsers. */
export const notifications = {
  get areHere() {
    return isPhoneApp()
  },

  async schedule(...notices: Notice[]) {
    if (!isPhoneApp() || !notices.length) return
    await (await load()).LocalNotifications.schedule({ notifications: notices.map(toPlugin) })
  },

  /** Replaces all scheduled notifications of this kind. */
  async replaceAll(kind: NoticeKind, notices: Notice[]) {
    if (!isPhoneApp()) return
    const kept = new Set(notices.map(({ time }) => idOf(time, kind)))
    const { notifications: pending } = await (await load()).LocalNotifications.getPending()
    const gone = pending.filter(({ id }) => id % 10 === kind && !kept.has(id))
    if (gone.length) {
      await (await load()).LocalNotifications.cancel({
        notifications: gone.map(({ id }) => ({ id })),
      })
    }
    await this.schedule(...notices)
  },

  async cancel(day: number, kind: NoticeKind) {
    if (!isPhoneApp()) return
    await (await load()).LocalNotifications.cancel({ notifications: [{ id: idOf(day, kind) }] })
  },

  /**
   * Asks for permission to show notifications, including push messages. Learners who have refused are
   * only asked again if they request it (`wish`).
   */
  async askPermission(wish = false) {
    if (!isPhoneApp()) return
    const { LocalNotifications: notices } = await load()
    let { display } = await notices.checkPermissions()
    if (display === 'granted') return
    if (wish || display === 'prompt') display = (await notices.requestPermissions()).display
    if (display === 'granted') await push.register()
  },

  /** Calls the listener for each notification that is tapped, including the one that started the app. */
  async onTap(listener: (data: unknown) => void) {
    if (!isPhoneApp()) return
    await (await load()).LocalNotifications.addListener(
      'localNotificationActionPerformed',
      ({ notification }) => listener(notification.extra),
    )
  },
}
