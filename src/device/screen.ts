import { isPhoneApp } from './platform'

/** Turns the screen to landscape for full-screen content, and lets it turn freely afterwards. */
export function followFullScreen() {
  if (!isPhoneApp()) return
  document.addEventListener('fullscreenchange', async () => {
    const { ScreenOrientation } = await import('@capacitor/screen-orientation')
    if (document.fullscreenElement) await ScreenOrientation.lock({ orientation: 'landscape' })
    else await ScreenOrientation.unlock()
  })
}

/** Keeps the screen on until the signal is aborted. The device releases the lock when the app is hidden. */
export function keepAwake(signal: AbortSignal) {
  const lock = async () => {
    if (signal.aborted || document.hidden || !('wakeLock' in navigator)) return
    const held = await navigator.wakeLock.request('screen').catch(() => undefined)
    if (signal.aborted) await held?.release()
    else signal.addEventListener('abort', () => held?.release(), { once: true })
  }
  document.addEventListener('visibilitychange', lock, { signal })
  void lock()
}
