import { stops, wideStops } from '../../shared/basics/sentence-ends'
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

  /** Whether the device has a voice for the language that also works offline. */
  async hasVoice(locale: string): Promise<boolean> {
    if (usesPlugin()) {
      const { TextToSpeech } = await load()
      // Fails on devices without any speech synthesis.
      const answer = TextToSpeech.isLanguageSupported({ lang: locale })
      return (await answer.catch(() => ({ supported: false }))).supported
    }
    return suitedTo(locale, voices()?.getVoices() ?? []).some(({ localService }) => localService)
  },

  /** Whether the device may have a voice for the language. That isn't known before it has listed them. */
  mayKnow(locale: string): boolean {
    if (!usesPlugin()) {
      const all = voices()?.getVoices() ?? []
      return all.length ? suitedTo(locale, all).length > 0 : speech.isHere && !isMute
    }
    if (!listed) listed = listLanguages()
    return known?.has(languageOf(locale)) ?? true
  },

  async stop() {
    const isSpeaking = current !== undefined
    current = undefined
    if (usesPlugin()) await (await load()).TextToSpeech.stop()
    // If nothing is spoken, this makes WebKit lose the end of the next text.
    else if (isSpeaking) voices()?.cancel()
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
/** A voice may first have to be loaded. */
const slowLooks = 10

/** The languages that the phone speaks, also those whose voices aren't installed yet. */
let known: ReadonlySet<string> | undefined
let listed: Promise<void> | undefined

async function listLanguages() {
  try {
    const { languages } = await (await load()).TextToSpeech.getSupportedLanguages()
    // Some phones list none, but speak.
    if (languages.length) known = new Set(languages.map(languageOf))
  } catch (error) {
    console.warn(error)
  }
}

/** Some voices stop after 15 seconds, so longer texts are spoken sentence by sentence. */
const longestText = 150
/** A sign of these scripts takes as long as a syllable. */
const syllables = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7a3]/g
const lengthOf = (text: string) => text.length + 2 * (text.match(syllables)?.length ?? 0)
/** What is never taken apart. Chinese and Japanese have no blanks, so their punctuation ends it, too. */
const unit = new RegExp(`[^\\s${wideStops}，、；]*[${wideStops}，、；]*[”’」』）]*\\s*`, 'g')
const sentenceEnd = new RegExp(`(?:[${stops}…]["'”’)]*\\s+|[${wideStops}][”’」』）]*\\s*|\\n\\s*)$`)
const title = /\b(?:Mr|Mrs|Ms|Dr|St)\.\s+$/

function piecesOf(text: string): string[] {
  if (lengthOf(text) <= longestText) return [text]
  const pieces = ['']
  for (const word of text.match(unit) ?? []) {
    const last = pieces.length - 1
    const piece = pieces[last]!
    const isWhole = sentenceEnd.test(piece) && !title.test(piece)
    if (isWhole || lengthOf(piece) > longestText) pieces.push(word)
    else pieces[last] = piece + word
  }
  // Some browsers never end a text without words.
  return pieces.filter(Boolean)
}

/** Codes of the same languages in the browsers' lists of voices. */
const otherCodes: Readonly<Record<string, string>> = {
  ...{ nb: 'no', nn: 'no', cmn: 'zh', in: 'id', iw: 'he', tl: 'fil' },
}

function languageOf(locale: string) {
  const [code = ''] = locale.toLowerCase().split(/[-_]/)
  return otherCodes[code] ?? code
}

const suitedTo = (locale: string, all: readonly SpeechSynthesisVoice[]) =>
  all.filter(({ lang }) => languageOf(lang) === languageOf(locale))

/**
 * The voice for a language, if the browser wouldn't find it by the locale. Without a suitable voice,
 * browsers use one of another language, so this throws instead.
 */
function voiceFor(locale: string, all: readonly SpeechSynthesisVoice[]) {
  const suited = suitedTo(locale, all)
  // Some browsers never list their voices, and others only after a moment.
  if (all.length ? !suited.length : isMute) throw new Error(`No voice for ${locale}`)
  return suited.some(({ lang }) => lang.replace('_', '-') === locale) ? undefined : suited[0]
}

/** Whether a browser that lists no voices has turned out to have none. */
let isMute = false

// Makes the browser load its list of voices.
voices()?.getVoices()

/** The text being spoken; the rest of its sentences is left out when another begins. */
let current: Utterance | undefined

async function speakOnPage(whole: Utterance) {
  const speaker = voices()
  if (!speaker) throw new Error('This device does not speak')
  const voice = voiceFor(whole.locale, speaker.getVoices())
  current = whole
  try {
    for (const text of piecesOf(whole.text)) {
      if (current === whole) await speakPiece(speaker, { ...whole, text }, voice)
    }
  } finally {
    if (current === whole) current = undefined
  }
}

function speakPiece(
  speaker: SpeechSynthesis,
  { text, locale, rate, pitch = 1 }: Utterance,
  voice: SpeechSynthesisVoice | undefined,
) {
  return new Promise<void>((resolve, reject) => {
    const utterance = new SpeechSynthesisUtterance(text)
    utterance.lang = locale
    utterance.rate = rate
    utterance.pitch = pitch
    if (voice) utterance.voice = voice
    let started = false
    let looks = 0
    const watch = setInterval(() => {
      looks++
      // Without any voice, Firefox lets texts wait for ever, and speaks none of them.
      const isComing = speaker.speaking || speaker.getVoices().length > 0
      const isStuck = !started && looks > (isComing ? slowLooks : 1)
      if (isStuck) speaker.cancel()
      else if (speaker.speaking || speaker.pending) return
      isMute = !started
      settle(started ? undefined : new Error(`No voice for ${locale}`))
    }, lookMs)
    const settle = (failure?: Error) => {
      clearInterval(watch)
      if (failure) reject(failure)
      // WebKit never ends a text that begins while it reports the end of another.
      else setTimeout(resolve)
    }
    utterance.onstart = () => {
      started = true
    }
    utterance.onend = () => settle()
    utterance.onerror = ({ error }) =>
      settle(harmless.includes(error) ? undefined : new Error(error))
    speaker.speak(utterance)
  })
}

/** Speech was stopped, or the browser doesn't allow any before the first tap. */
const harmless: readonly string[] = ['canceled', 'interrupted', 'not-allowed']
