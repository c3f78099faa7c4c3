import { Day } from '../model/basics/day'
import { isPhoneApp } from './platform'
import { push } from './push'

/** Returns the module. A promise of the plug-in itself never settles: it takes `then` for a method of the phone. */
const load = () => import('@capacitor/local-notifications')

/** One notice of each kind fits into a day; a new one takes the place of the old. */
export const NoticeKind = { review: 1, robotChallenge: 2, waitingChallenge: 3 } as const
export type NoticeKind = (typeof NoticeKind)[keyof typeof NoticeKind]

export interface Notice {
  kind: NoticeKind
  time: number
  title: string
  text: string
  /** Comes back when the learner taps the notice. */
  data?: object
}

const idOf = (time: number, kind: NoticeKind) => Day.number(time) * 10 + kind

const toPlugin = ({ kind, time, title, text, data }: Notice) => ({
  id: idOf(time, kind),
  title,
  body: text,
  smallIcon: 'local_notification',
  schedule: { at: new Date(time), allowWhileIdle: true },
  extra: data && JSON.stringify(data),
})

/** Notices that the device shows later, also when the app is closed. A browser can't do that. */
export const notifications = {
  get areHere() {
    return isPhoneApp()
  },

  async schedule(...notices: Notice[]) {
    if (!isPhoneApp() || !notices.length) return
    await (await load()).LocalNotifications.schedule({ notifications: notices.map(toPlugin) })
  },

  /** Makes these the only notices of their kind that are still to come. */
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
   * Makes sure that notices may show, those of the push service too. Whoever refused once is asked
   * again only on their own `wish`.
   */
  async askPermission(wish = false) {
    if (!isPhoneApp()) return
    const { LocalNotifications: notices } = await load()
    let { display } = await notices.checkPermissions()
    if (display === 'granted') return
    if (wish || display === 'prompt') display = (await notices.requestPermissions()).display
    if (display === 'granted') await push.register()
  },

  /** Hands over the data of each notice that is tapped, the one that opened the app too. */
  async onTap(listener: (data: unknown) => void) {
    if (!isPhoneApp()) return
    await (await load()).LocalNotifications.addListener(
      'localNotificationActionPerformed',
      ({ notification }) => listener(notification.extra),
    )
  },
}
