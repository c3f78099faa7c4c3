import { Day } from '../../shared/basics/day'
import { isPhoneApp, platform } from './platform'
import { push } from './push'

/**
 * Returns the module, not the plug-in: a promise never resolves with a plug-in, since it treats `then`
 * as a native method.
 */
const load = () => import('@capacitor/local-notifications')

/** There is at most one notification of each kind per day; a new one replaces the old one. */
export const NotificationKind = { review: 1, botChallenge: 2, waitingChallenge: 3 } as const
export type NotificationKind = (typeof NotificationKind)[keyof typeof NotificationKind]

export interface LocalNotification {
  kind: NotificationKind
  time: number
  /** Whether the time is an hour of the day, which is another instant after a flight. */
  isHour?: true
  title: string
  text: string
  /** Passed to `onTap` when the learner taps the notification. */
  data?: object
}

const idOf = (time: number, kind: NotificationKind) => Day.number(time) * 10 + kind

/**
 * iOS can wait for an hour of the day. Android only knows instants, so the app schedules its reminders
 * again when it notices another time zone.
 */
function scheduleOf({ time, isHour }: LocalNotification) {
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

const toPlugin = (notification: LocalNotification) => ({
  id: idOf(notification.time, notification.kind),
  title: notification.title,
  body: notification.text,
  smallIcon: 'local_notification',
  schedule: scheduleOf(notification),
  extra: notification.data && JSON.stringify(notification.data),
})

/** Scheduled notifications, which appear even if the app is closed. Not available in browsers. */
export const notifications = {
  get areHere() {
    return isPhoneApp()
  },

  async schedule(...planned: LocalNotification[]) {
    if (!isPhoneApp() || !planned.length) return
    await (await load()).LocalNotifications.schedule({ notifications: planned.map(toPlugin) })
  },

  /** Replaces all scheduled notifications of this kind. */
  async replaceAll(kind: NotificationKind, planned: LocalNotification[]) {
    if (!isPhoneApp()) return
    const kept = new Set(planned.map(({ time }) => idOf(time, kind)))
    const { notifications: pending } = await (await load()).LocalNotifications.getPending()
    const gone = pending.filter(({ id }) => id % 10 === kind && !kept.has(id))
    if (gone.length) {
      await (await load()).LocalNotifications.cancel({
        notifications: gone.map(({ id }) => ({ id })),
      })
    }
    await this.schedule(...planned)
  },

  async cancel(day: number, kind: NotificationKind) {
    if (!isPhoneApp()) return
    await (await load()).LocalNotifications.cancel({ notifications: [{ id: idOf(day, kind) }] })
  },

  /**
   * Asks for permission to show notifications, including push messages. Learners who have refused are
   * only asked again if they request it (`wish`).
   */
  async askPermission(wish = false) {
    if (!isPhoneApp()) return
    const { LocalNotifications: plugin } = await load()
    let { display } = await plugin.checkPermissions()
    if (display === 'granted') return
    if (wish || display === 'prompt') display = (await plugin.requestPermissions()).display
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
