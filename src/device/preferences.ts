import { newUuid } from '../model/basics/uuid'
import { isPhoneApp } from './platform'

/** Returns the module. A promise of the plug-in itself never settles: it takes `then` for a method of the phone. */
const load = () => import('@capacitor/preferences')

/** The keys that belong to the device and not to one person. */
export type PreferenceKey =
  | 'maintopic-practice'
  | 'nativeLanguage'
  | 'rateApp'
  | 'feedbackApp'
  | 'inviteFacebook'
  | 'show_tutorial_new-tutorial'
  | 'menuVisits'
  | 'sessionId'
  | 'deviceId'
  | 'newCardsFirst'
  | '12_topic_selected'
  | `syn_profile_${string}`
  | `${string}_auto_create_challenge`

/** Small texts that outlive the run. What can't be read is empty, what can't be written is lost. */
export const preferences = {
  async get(key: PreferenceKey): Promise<string> {
    try {
      const value = isPhoneApp()
        ? (await (await load()).Preferences.get({ key })).value
        : localStorage.getItem(key)
      return value ?? ''
    } catch (error) {
      console.warn(error)
      return ''
    }
  },

  async set(key: PreferenceKey, value: string): Promise<void> {
    try {
      if (isPhoneApp()) await (await load()).Preferences.set({ key, value })
      else localStorage.setItem(key, value)
    } catch (error) {
      console.warn(error)
    }
  },
}

/** A stored whole number as its decimal text, or nothing when there is none that can be read. */
export async function storedNumber(key: PreferenceKey) {
  const value = (await preferences.get(key)).trim()
  return /^[+-]?\d{1,19}$/.test(value) ? value.replace('+', '') : undefined
}

/** The id by which a guest is known. It stays, also where the phone's own id changes, as after moving to a new phone. */
export async function deviceId() {
  const known = await preferences.get('deviceId')
  if (known) return known
  const made = isPhoneApp()
    ? (await (await import('@capacitor/device')).Device.getId()).identifier
    : newUuid()
  await preferences.set('deviceId', made)
  return made
}
