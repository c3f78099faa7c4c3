import { isPhoneApp, platform } from './platform'

export interface Utterance {
  text: string
  /** Such as en-US. */
  locale: string
  /** 1 is the normal speed. */
  rate: number
  /** 1 is normal. */
  pitch?: number
}

/**
 * The browser's speech synthesis. Android's web view doesn't have it, so the phone app uses a plug-in
 * there.
 */
const voices = () => globalThis.speechSynthesis

const usesPlugin = () => isPhoneApp() && platform() === 'android'

/**
 * Returns the module, not the plug-in: a promise never resolves with a plug-in, since it treats `then`
 * as a native method.
 */
const load = () => import('@capacitor-community/text-to-speech')

/** Speaks one text at a time. */
export const speech = {
  get isHere() {
    return usesPlugin() || voices() !== undefined
  },

  /** Resolves when the text was spoken or stopped. Throws if there is no voice for it. */
  async speak(utterance: Utterance): Promise<void> {
    await speech.stop()
    if (!usesPlugin()) return speakOnPage(utterance)
    const { text, locale, rate, pitch = 1 } = utterance
    await (await load()).TextToSpeech.speak({ text, lang: locale, rate, pitch })
  },

  async stop() {
    if (usesPlugin()) await (await load()).TextToSpeech.stop()
    else voices()?.cancel()
  },

  /** Whether speaking has failed because a voice must be installed first. */
  lacksVoice(error: unknown) {
    return usesPlugin() && String(error).includes('language is not supported')
  },

  async installVoices() {
    await (await load()).TextToSpeech.openInstall()
  },
}

/**
 * Some browsers report neither a missing voice nor the end of a stopped text, so this is checked
 * regularly.
 */
const lookMs = 1000

function speakOnPage({ text, locale, rate, pitch = 1 }: Utterance) {
  return new Promise<void>((resolve, reject) => {
    const speaker = voices()
    if (!speaker) return reject(new Error('This device does not speak'))
    const utterance = new SpeechSynthesisUtterance(text)
    utterance.lang = locale
    utterance.rate = rate
    utterance.pitch = pitch
    let started = false
    const watch = setInterval(() => {
      if (speaker.speaking || speaker.pending) return
      settle(started ? undefined : new Error(`No voice for ${locale}`))
    }, lookMs)
    const settle = (failure?: Error) => {
      clearInterval(watch)
      if (failure) reject(failure)
      else resolve()
    }
    utterance.onstart = () => {
      started = true
    }
    utterance.onend = () => settle()
    utterance.onerror = ({ error }) =>
      settle(['canceled', 'interrupted'].includes(error) ? undefined : new Error(error))
    speaker.speak(utterance)
  })
}
