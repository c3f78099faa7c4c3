import { settings } from '../core/settings'

/** Frequency in Hz; start and length in seconds. */
type Tone = readonly [frequency: number, start: number, length: number]

interface Sound {
  wave: OscillatorType
  volume: number
  tones: readonly Tone[]
}

const effects = {
  'SFX_Click.wav': { wave: 'triangle', volume: 0.16, tones: [[1320, 0, 0.05]] },
  'SFX_UI_Back.wav': {
    wave: 'sine',
    volume: 0.1,
    tones: [
      [660, 0, 0.07],
      [494, 0.04, 0.1],
    ],
  },
  'SFX_Correct.mp3': {
    wave: 'sine',
    volume: 0.22,
    tones: [
      [784, 0, 0.16],
      [1175, 0.09, 0.38],
    ],
  },
  'SFX_Incorrect.mp3': {
    wave: 'triangle',
    volume: 0.2,
    tones: [
      [311, 0, 0.16],
      [233, 0.12, 0.32],
    ],
  },
  'SFX_Play.mp3': {
    wave: 'sine',
    volume: 0.18,
    tones: [
      [523, 0, 0.12],
      [659, 0.08, 0.12],
      [784, 0.16, 0.3],
    ],
  },
  'SFX_StartGame.wav': {
    wave: 'triangle',
    volume: 0.16,
    tones: [
      [523, 0, 0.1],
      [784, 0.1, 0.1],
      [1047, 0.2, 0.35],
    ],
  },
} satisfies Record<string, Sound>

export type SoundEffect = keyof typeof effects

let context: AudioContext | undefined
let isOpening = false

/** By then, the first question is there, for which most learners open the app. */
const openingMs = 900

/**
 * Short sound effects, if the learner has turned them on. They are synthesised, so there is nothing to
 * load.
 */
export const sounds = {
  play(name: SoundEffect) {
    if (settings().usingSound !== 1 || !globalThis.AudioContext) return
    if (context) start(context, name)
    else if (!isOpening) openLater()
  },
}

/** The page stands still while the browser opens its sound, so the first taps are silent. */
function openLater() {
  isOpening = true
  setTimeout(() => {
    context = new AudioContext()
  }, openingMs)
}

function start(context: AudioContext, name: SoundEffect) {
  // Browsers don't play sounds before the first tap. Earlier sounds are dropped, so that they don't all
  // play at once.
  if (context.state === 'suspended') void context.resume()
  const { wave, volume, tones }: Sound = effects[name]
  for (const tone of tones) ring(context, wave, volume, tone)
}

function ring(
  context: AudioContext,
  wave: OscillatorType,
  volume: number,
  [frequency, start, length]: Tone,
) {
  const from = context.currentTime + start
  const oscillator = new OscillatorNode(context, { type: wave, frequency })
  const loudness = new GainNode(context, { gain: 0 })
  loudness.gain.setValueAtTime(0, from)
  loudness.gain.linearRampToValueAtTime(volume, from + 0.008)
  loudness.gain.exponentialRampToValueAtTime(0.0001, from + length)
  oscillator.connect(loudness).connect(context.destination)
  oscillator.start(from)
  oscillator.stop(from + length)
}
