import { settings } from '../../core/settings'
import { ui } from '../../core/ui'
import { platform } from '../../device/platform'
import { speech, type Utterance } from '../../device/speech'
import { isMath } from '../../model/basics/is-math'
import { LanguageId } from '../../model/records/codes'
import { text } from '../../texts'
import { languages } from '../../texts/languages'

const languageOf = (id: number) => languages.find(({ languageId }) => languageId === id)

/** Whether the app offers to speak a language. Only Android speaks Vietnamese well. */
const isSpoken = (languageId: number) =>
  languageId === LanguageId.vietnamese
    ? platform() === 'android'
    : (languageOf(languageId)?.ttsSupport ?? 0) > 0

/** Whether a text can be spoken; a formula read letter by letter helps nobody. */
export const canSpeak = (words: string, languageId: number) =>
  isSpoken(languageId) && !isMath(words) && toSpoken(words) !== ''

/**
 * Done when the text was spoken or stopped. Fails when the device can't, after telling the learner why.
 * Each line of a conversation has the voice of who says it.
 */
export async function speak(words: string, languageId: number, signal?: AbortSignal) {
  const { languageName: name = 'English', languageCode: locale = 'en-US' } =
    languageOf(languageId) ?? {}
  if (languageOf(languageId) && !isSpoken(languageId)) {
    ui.toast(text('languageNotSupported', name))
    throw new Error(`${locale} is not spoken here`)
  }
  const rate = [0.7, 1, 1.3][settings().voiceSpeed] ?? 1
  try {
    for (const { pitch, text } of linesOf(toSpoken(words))) {
      if (!signal?.aborted) await speech.speak({ text, locale, rate, pitch })
    }
  } catch (error) {
    if (speech.lacksVoice(error)) await offerVoice(name)
    throw error
  }
}

async function offerVoice(language: string) {
  const answer = await ui.ask({
    title: text('installVoice'),
    text: text('voiceDataMissing', language),
    buttons: [text('ok'), text('cancel')],
  })
  if (answer === 0) await speech.installVoices()
}

const pitches: Readonly<Record<string, number>> = { Woman: 1.3, Man: 0.75 }
const speakerLine = /^(Woman|Man): /

/** The text as one, or the lines of a conversation without the names of who speaks. */
function linesOf(words: string): Pick<Utterance, 'pitch' | 'text'>[] {
  const lines = words.split('\n')
  if (!lines.some(line => speakerLine.test(line))) return [{ text: words }]
  return lines.map(line => ({
    text: line.replace(speakerLine, ''),
    pitch: pitches[speakerLine.exec(line)?.[1] ?? ''],
  }))
}

/** What is heard of a card's text: no markup, and a pause where a gap is to be filled. */
function toSpoken(words: string): string {
  const lines = words.replace(/<br>/g, '\n')
  const { body } = new DOMParser().parseFromString(lines, 'text/html')
  return (body.textContent ?? '').replace(/[_＿]{2,}/g, ' ').trim()
}
