import { newUuid } from '../../shared/basics/uuid'
import { isPhoneApp } from './platform'

/**
 * Returns the module, not the plug-in: a promise never resolves with a plug-in, since it treats `then`
 * as a native method.
 */
const load = () => import('@capacitor/preferences')

/** The keys, which belong to the device and not to a user. */
export type PreferenceKey =
  | 'maintopic-practice'
  | 'nativeLanguage'
  | 'rateApp'
  | 'feedbackApp'
  | 'inviteFacebook'
  | `show_tutorial_${'new-tutorial' | 'home'}`
  | 'menuVisits'
  | 'sessionId'
  | 'signedInAs'
  | 'leftSession'
  | 'deviceId'
  | 'newCardsFirst'
  | 'seenVersion'
  | '12_topic_selected'
  | `syn_profile_${string}`
  | `${string}_auto_create_challenge`

/** Stores short texts permanently. Errors are ignored: a value that can't be read is empty. */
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

/** Reads a stored integer as text. Returns nothing if there is none. */
export async function storedNumber(key: PreferenceKey) {
  const value = (await preferences.get(key)).trim()
  return /^[+-]?\d{1,19}$/.test(value) ? value.replace('+', '') : undefined
}

/**
 * The id of the guest on this device. It is stored, since the phone's own id can change, for instance
 * when moving to a new phone.
 */
export async function deviceId() {
  const known = await preferences.get('deviceId')
  if (known) return known
  const made = isPhoneApp()
    ? (await (await import('@capacitor/device')).Device.getId()).identifier
    : newUuid()
  await preferences.set('deviceId', made)
  return made
}
