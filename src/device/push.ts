import { EditionConfig } from '../model/edition'
import { isPhoneApp } from './platform'

/** Messages that reach the phone while the app is closed, and those that come while it is open. */
export const push = {
  get isHere() {
    return isPhoneApp() && EditionConfig.hasPush
  },

  /** Nobody is asked for a permission here: who allowed reminders allowed these too. */
  async listen(onToken: (token: string) => void, onMessage: (message: unknown) => void) {
    if (!push.isHere) return
    const { PushNotifications } = await import('@capacitor/push-notifications')
    if ((await PushNotifications.checkPermissions()).receive !== 'granted') return
    await PushNotifications.addListener('registration', ({ value }) => onToken(value))
    await PushNotifications.addListener('registrationError', ({ error }) => console.warn(error))
    await PushNotifications.addListener('pushNotificationReceived', ({ data }) =>
      onMessage({ message: JSON.stringify(data), additionalData: { foreground: true } }),
    )
    await PushNotifications.register()
  },
}
