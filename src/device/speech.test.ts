/*
 * Runs the page's speech path against a fake synthesis that makes no sound. Texts handed to the
 * browser collect in `said`, and `voices` sets the locales it lists. An utterance starts at once
 * but ends only when a test calls its `onend` or speech is cancelled, so the tests decide when the
 * next piece may follow.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { speech } from './speech'

class FakeUtterance extends EventTarget {
  voice?: { lang: string }
  onstart?: () => void
  onend?: () => void
  constructor(readonly text: string) {
    super()
  }
}

let said: FakeUtterance[] = []
let voices: string[] = []

beforeEach(() => {
  said = []
  voices = []
  vi.stubGlobal('SpeechSynthesisUtterance', FakeUtterance)
  vi.stubGlobal('speechSynthesis', {
    speaking: true,
    getVoices: () => voices.map(lang => ({ lang })),
    // Like a browser that reports a stopped text as ended; without it, `speak` would stay pending
    // after `stop`.
    cancel: () => said.at(-1)?.onend?.(),
    speak(utterance: FakeUtterance) {
      said.push(utterance)
      utterance.onstart?.()
    },
  })
})
afterEach(() => void vi.unstubAllGlobals())

const say = (text: string, locale = 'en-US') => speech.speak({ text, locale, rate: 1 })

test.each<[string, string[], locale: string, voice: string | undefined | Error]>([
  ['the browser chooses if it lists no voices', [], 'en-US', undefined],
  ['or if it has the locale', ['en-GB', 'en_US'], 'en-US', undefined],
  ['another region is understood', ['de-DE', 'en-GB'], 'en-US', 'en-GB'],
  ['languages can have several codes', ['en-US', 'nb-NO'], 'no-NO', 'nb-NO'],
  ['another language is not', ['de-DE', 'fr-FR'], 'en-US', new Error('No voice for en-US')],
])('%s', async (_, known, locale, wanted) => {
  voices = known
  const spoken = say('Hello', locale)
  if (wanted instanceof Error) {
    await expect(spoken).rejects.toThrow(wanted)
    return expect(said).toEqual([])
  }
  // `speak` first awaits `stop`, so the utterance isn't there yet when the call returns.
  await vi.waitFor(() => expect(said).toHaveLength(1))
  expect(said[0]!.voice?.lang).toBe(wanted)
  said[0]!.onend!()
  await spoken
})

test('long texts are spoken in sentences, until they are stopped', async () => {
  const sentences = [
    'Mr. Brown has reached the Greenfield Dental Clinic, which is closed at the moment. ',
    'We are here from Monday to Thursday, and on Fridays until noon!\n',
    `Words without an end ${'and so on '.repeat(30)}`,
  ]
  const spoken = say(sentences.join(''))
  for (let piece = 1; piece <= 3; piece++) {
    await vi.waitFor(() => expect(said).toHaveLength(piece))
    if (piece < 3) said.at(-1)!.onend!()
  }
  expect(said.map(({ text }) => text).slice(0, 2)).toEqual(sentences.slice(0, 2))
  // The third text has 321 characters and no sentence end, so it is cut at the first word that
  // takes it past 150: 21 + 13 × 10 = 151. The remaining 170 are still waiting when speech is
  // stopped, and must not be spoken.
  expect(said[2]!.text.length).toBeLessThan(170)
  await speech.stop()
  await spoken
  expect(said).toHaveLength(3)
})

test.each([
  ['है। ', `${'यह एक बहुत लंबा वाक्य '.repeat(4)}`],
  ['ہے۔ ', `${'یہ ایک بہت لمبا جملہ '.repeat(4)}`],
  ['了。', '我们今天学习了很多新的汉字和词语'.repeat(2)],
])('sentences also end with "%s"', async (end, words) => {
  // One sentence must fit into a piece and two must not. In the Chinese one, 33 signs count three
  // times and the full stop once: 100, so two make 200, above the limit of 150.
  const sentence = words + end
  const spoken = say(sentence.repeat(2))
  const over = vi.fn()
  void spoken.then(over)
  await vi.waitFor(() => {
    said.at(-1)!.onend!()
    expect(over).toHaveBeenCalled()
  })
  expect(said.map(({ text }) => text)).toEqual([sentence, sentence])
})

test('the voices decide which languages are offered', () => {
  expect(speech.mayKnow('ar-SA')).toBe(true)
  voices = ['en-US', 'he-IL', 'vi-VN']
  // The old code iw has to find the voice he-IL.
  expect(['ar-SA', 'iw', 'vi-VN'].map(speech.mayKnow)).toEqual([false, true, true])
})

test('a browser that lists no voices may need a while for the first text', async () => {
  vi.useFakeTimers()
  Object.assign(speechSynthesis, { speak: (utterance: FakeUtterance) => said.push(utterance) })
  const spoken = say('Hello')
  void spoken.catch(() => {})
  // Five looks pass without a start, fewer than the ten allowed while the browser claims to be
  // speaking.
  await vi.advanceTimersByTimeAsync(5000)
  said[0]!.onstart!()
  said[0]!.onend!()
  // The promise resolves through a timer, which is still a fake one here, so the clock must move
  // once more.
  await vi.advanceTimersByTimeAsync(10)
  vi.useRealTimers()
  await spoken
})

test('a browser without any voice is noticed, though its texts wait for ever', async () => {
  vi.useFakeTimers()
  Object.assign(speechSynthesis, { speaking: false, pending: true, speak: () => {} })
  const spoken = expect(say('Hello')).rejects.toThrow('No voice')
  await vi.advanceTimersByTimeAsync(5000)
  await spoken
  vi.useRealTimers()
  // The failure is remembered in the module, so this text is refused without waiting. That
  // outlasts the test, so tests that list no voices must run before it.
  await expect(say('Hello again')).rejects.toThrow('No voice')
})
