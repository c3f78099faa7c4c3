import { isMath } from '../../../shared/basics/is-math'
import { EditionConfig } from '../../../shared/editions/config'
import { linesOf } from '../../../shared/learning/spoken-lines'
import { LanguageId } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { languages } from '../../../shared/texts/languages'
import { settings } from '../../core/settings'
import { ui } from '../../core/ui'
import { speech } from '../../device/speech'

const languageOf = (id: number) => languages.find(({ languageId }) => languageId === id)

/** The device's voices decide, but for English there are recordings, too. */
function isSpoken(languageId: number) {
  const language = languageOf(languageId)
  const isRecorded = languageId === LanguageId.english
  return language !== undefined && (isRecorded || speech.mayKnow(language.languageCode))
}

/**
 * In language editions, the native language isn't read aloud. English is the default, so it doesn't
 * count as chosen.
 */
const isNative = (languageId: number) =>
  EditionConfig.appMode === 'language' &&
  languageId === settings().nativeLangId &&
  languageId !== LanguageId.english

/** Whether a text can be spoken. Formulas can't: they would be read letter by letter. */
export const canSpeak = (words: string, languageId: number) =>
  !isNative(languageId) && isSpoken(languageId) && !isMath(words) && toSpoken(words) !== ''

/** The speed that the learner has chosen; 1 is normal. */
export const speakingRate = () => [0.7, 1, 1.3][settings().voiceSpeed] ?? 1

const pitches = { Woman: 1.3, Man: 0.75 }

/** Ends when the text was spoken or stopped. Throws if the device can't speak it. */
export async function speak(words: string, languageId: number, signal: AbortSignal): Promise<void> {
  const { languageName: name = 'English', languageCode: locale = 'en-US' } =
    languageOf(languageId) ?? {}
  if (languageOf(languageId) && !isSpoken(languageId)) {
    if (!told.has(name)) ui.toast(text('languageNotSupported', name))
    told.add(name)
    throw new Error(`${locale} is not spoken here`)
  }
  const rate = speakingRate()
  try {
    for (const { speaker, text } of linesOf(toSpoken(words))) {
      if (signal.aborted) return
      await speech.speak({ text, locale, rate, pitch: speaker && pitches[speaker] })
    }
  } catch (error) {
    if (speech.lacksVoice(error) && !told.has(name)) await offerVoice(name)
    throw error
  }
}

/** The languages without a voice. Many words are read aloud, so learners hear of each only once. */
const told = new Set<string>()

async function offerVoice(language: string) {
  told.add(language)
  const answer = await ui.ask({
    title: text('installVoice'),
    text: text('voiceDataMissing', language),
    buttons: [text('ok'), text('cancel')],
  })
  if (answer === 0) await speech.installVoices()
}

/** The text as it is to be spoken: without markup, and with a pause for each gap. */
function toSpoken(words: string): string {
  const { body } = new DOMParser().parseFromString(words.replace(/<br>/g, '\n'), 'text/html')
  return (body.textContent ?? '').replace(/[_＿]{2,}/g, ' ').trim()
}
