import { isPhoneApp } from './platform'

/** Asks the browser not to delete the learner's data when storage is low. */
export async function keepStorage() {
  if (isPhoneApp()) return
  await navigator.storage?.persist?.().catch(console.warn)
}
