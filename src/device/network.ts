import { isPhoneApp } from './platform'

let connected = globalThis.navigator?.onLine ?? true

export const network = {
  get isOnline() {
    return connected
  },

  /** Calls the listener whenever the device gains or loses its connection. */
  async watch(listener: (online: boolean) => void, signal: AbortSignal) {
    const update = (online: boolean) => {
      if (signal.aborted || online === connected) return
      connected = online
      listener(online)
    }
    if (!isPhoneApp()) {
      addEventListener('online', () => update(true), { signal })
      addEventListener('offline', () => update(false), { signal })
      return
    }
    const { Network } = await import('@capacitor/network')
    const handle = await Network.addListener('networkStatusChange', ({ connected }) =>
      update(connected),
    )
    signal.addEventListener('abort', () => handle.remove())
    update((await Network.getStatus()).connected)
  },
}
