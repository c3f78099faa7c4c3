import type { FirebaseMessagingPlugin } from '@capacitor-firebase/messaging'
import { hasPlugin } from './platform'

let plugin: { FirebaseMessaging: FirebaseMessagingPlugin } | undefined

/**
 * Within an object: a promise of the plug-in itself would wait for ever. Its own module also holds a part
 * for browsers, which needs a large package that nobody here uses.
 */
async function load() {
  const { registerPlugin } = await import('@capacitor/core')
  plugin ??= { FirebaseMessaging: registerPlugin('FirebaseMessaging') }
  return plugin
}

let tell = (_token: string) => {}

/** Messages that reach the phone while the app is closed, and those that come while it is open. */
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

  /** Asks for this device's token, once notices may show: nobody is asked for a permission here. */
  async register() {
    if (!hasPlugin('FirebaseMessaging')) return
    tell((await (await load()).FirebaseMessaging.getToken()).token)
  },
}
