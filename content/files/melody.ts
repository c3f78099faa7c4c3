const perSecond = 11_025
const perNote = 0.75
/** The last notes sound longer. */
const ending = 1.4

const steps: Record<string, number> = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 }
const noteForm = /^([A-G])(#|b)?([2-6])$/

/** Parses notes, such as "C4 E4". Notes joined by "+" are played together. */
const readNotes = (notes: string) => notes.split(/\s+/).map(chord => chord.split('+'))

export const isMelody = (notes: string) =>
  readNotes(notes)
    .flat()
    .every(note => noteForm.test(note))

/** The frequency in Hz, based on A4. */
function pitchOf(note: string) {
  const [, letter = 'A', sign, octave] = noteForm.exec(note) ?? []
  const shift = sign === '#' ? 1 : sign === 'b' ? -1 : 0
  return 440 * 2 ** ((steps[letter]! + shift - 9) / 12 + Number(octave) - 4)
}

/** Plays notes with a piano-like sound. Returns a WAV file, which is always the same for the same notes. */
export function playNotes(notes: string): Buffer {
  const chords = readNotes(notes)
  const samples = new Float64Array(((chords.length - 1) * perNote + ending) * perSecond)
  chords.forEach((chord, index) => {
    const start = Math.round(index * perNote * perSecond)
    const length = (index === chords.length - 1 ? ending : perNote) * perSecond
    const end = Math.min(Math.round(start + length), samples.length)
    for (const note of chord) addTone(samples.subarray(start, end), pitchOf(note), chord.length)
  })
  return toWav(samples)
}

/** Higher overtones are quieter and fade faster, as on a piano string. */
function addTone(samples: Float64Array, pitch: number, together: number) {
  for (let overtone = 1; overtone <= 5; overtone++) {
    const turn = (2 * Math.PI * pitch * overtone) / perSecond
    const loudness = 0.5 / together ** 0.7 / overtone ** 1.6
    for (let index = 0; index < samples.length; index++) {
      const time = index / perSecond
      const left = (samples.length - index) / perSecond
      // Fades in and out, to avoid clicks.
      const edge = Math.min(time / 0.006, left / 0.04, 1)
      const fading = Math.exp(-time * (1.4 + 0.8 * overtone))
      samples[index]! += loudness * edge * fading * Math.sin(turn * index)
    }
  }
}

/** Creates a WAV file with one channel and 16 bits per sample. */
function toWav(samples: Float64Array) {
  const header = Buffer.alloc(44)
  const size = samples.length * 2
  header.write('RIFF', 0)
  header.writeUInt32LE(36 + size, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(perSecond, 24)
  header.writeUInt32LE(perSecond * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(size, 40)
  const body = Buffer.alloc(size)
  samples.forEach((sample, index) => {
    body.writeInt16LE(Math.round(Math.max(-1, Math.min(sample, 1)) * 32_000), index * 2)
  })
  return Buffer.concat([header, body])
}
