import { isPhoneApp } from './platform'

/** Asks the browser not to clear the learner's data when the device runs out of room. */
export async function keepStorage() {
  if (isPhoneApp()) return
  await navigator.storage?.persist?.().catch(console.warn)
}
