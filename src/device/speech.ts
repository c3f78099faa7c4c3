import { isPhoneApp, platform } from './platform'

export interface Utterance {
  text: string
  /** Such as en-US. */
  locale: string
  /** 1 is the normal speed. */
  rate: number
  /** 1 is the usual one. */
  pitch?: number
}

/** The page's own voices; Android's web view has none, so there a plug-in speaks. */
const voices = () => globalThis.speechSynthesis

const usesPlugin = () => isPhoneApp() && platform() === 'android'

/** Returns the module. A promise of the plug-in itself never settles: it takes `then` for a method of the phone. */
const load = () => import('@capacitor-community/text-to-speech')

/** Speaks one text at a time. */
export const speech = {
  get isHere() {
    return usesPlugin() || voices() !== undefined
  },

  /** Done when the text was spoken to its end or stopped; fails when there is no voice for it. */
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

  /** Whether speaking failed for want of a voice that the device can fetch. */
  lacksVoice(error: unknown) {
    return usesPlugin() && String(error).includes('language is not supported')
  },

  async installVoices() {
    await (await load()).TextToSpeech.openInstall()
  },
}

/** Some browsers tell neither that they have no voice nor that they stopped, so they are looked after. */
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
