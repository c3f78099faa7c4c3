import { isPhoneApp } from './platform'

/** The browser's connection information, if available. */
interface ConnectionInfo {
  saveData?: boolean
  type?: string
}

let connected = globalThis.navigator?.onLine ?? true

export const network = {
  get isOnline() {
    return connected
  },

  /** Whether the connection is free of charge, as far as the device knows. */
  async isCheap() {
    const { saveData, type } = (navigator as { connection?: ConnectionInfo }).connection ?? {}
    if (!connected || saveData || type === 'cellular') return false
    if (!isPhoneApp()) return true
    const { Network } = await import('@capacitor/network')
    return (await Network.getStatus()).connectionType === 'wifi'
  },

  /** Calls the listener whenever the device goes online or offline. */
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
