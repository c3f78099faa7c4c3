import { isPhoneApp, platform } from './platform'

/** Turns the screen sideways while something fills it, and upright again after. */
export function followFullScreen() {
  if (!isPhoneApp()) return
  document.addEventListener('fullscreenchange', async () => {
    const { ScreenOrientation } = await import('@capacitor/screen-orientation')
    await ScreenOrientation.lock({
      orientation: document.fullscreenElement ? 'landscape' : 'portrait',
    })
  })
}

/** An iPhone's status bar would lie over the header. */
export async function hideStatusBar() {
  if (!isPhoneApp() || platform() !== 'ios') return
  const { StatusBar } = await import('@capacitor/status-bar')
  await StatusBar.hide()
}

/** Keeps the screen lit until the signal ends. The device takes the lock back when the app is hidden. */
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
