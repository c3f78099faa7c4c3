import type { FirebaseMessagingPlugin } from '@capacitor-firebase/messaging'
import { hasPlugin } from './platform'

let plugin: { FirebaseMessaging: FirebaseMessagingPlugin } | undefined

/**
 * Returns the plug-in inside an object, since a promise never resolves with a plug-in. The package's
 * own module isn't used, since its browser version needs another large package.
 */
async function load() {
  const { registerPlugin } = await import('@capacitor/core')
  plugin ??= { FirebaseMessaging: registerPlugin('FirebaseMessaging') }
  return plugin
}

let tell = (_token: string) => {}

/** Push messages, which arrive even if the app is closed. */
export const push = {
  async listen(onToken: (token: string) => void, onMessage: (message: unknown) => void) {
    if (!hasPlugin('FirebaseMessaging')) return
    tell = onToken
    const { FirebaseMessaging: messages } = await load()
    await messages.addListener('tokenReceived', ({ token }) => onToken(token))
    await messages.addListener('notificationReceived', ({ notification: { data } }) =>
      onMessage({ message: JSON.stringify(data), additionalData: { foreground: true } }),
    )
    const { receive } = await messages.checkPermissions()
    if (receive === 'granted') await push.register()
  },

  /**
   * Gets this device's push token. Doesn't ask for permission, so it must be called after that was
   * granted.
   */
  async register() {
    if (!hasPlugin('FirebaseMessaging')) return
    tell((await (await load()).FirebaseMessaging.getToken()).token)
  },
}
