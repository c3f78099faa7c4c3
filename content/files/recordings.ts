import { extname } from 'node:path'
import { askForSimilar, bytesOf, type Files, isRecording } from './files'

/** A recording for the app. */
export interface Recording {
  path: string
  load: () => Buffer
}

/** A recording in `sounds/`, as a data address. */
export const findRecording = (files: Files, name: string) => files.get(`sounds/${name}`)

/** Why a recording can't be used; nothing if it can. */
export function recordingProblem(files: Files, name: string) {
  if (!isRecording(name)) return `"${name}" is no MP3, M4A or WAV file, which all devices play`
  const recording = findRecording(files, name)
  if (recording === undefined) {
    return `the recording "${name}" isn't in sounds/${askForSimilar(files, name, 'sounds/')}`
  }
  return isPlayable(name, bytesOf(recording)) ? undefined : `the recording "${name}" is damaged`
}

/** Whether the file is a recording of the kind that its name says. */
const isPlayable = (name: string, bytes: Buffer) =>
  checks[extname(name).toLowerCase()]?.(bytes) ?? false

const checks: Readonly<Record<string, (bytes: Buffer) => boolean>> = {
  '.m4a': isMp4,
  '.mp3': isMp3,
  '.wav': isWave,
}

/** The recording is a chain of boxes; that with the table of contents can be the last one. */
function isMp4(bytes: Buffer) {
  const types: string[] = []
  let at = 0
  while (at + 8 <= bytes.length) {
    const size = bytes.readUInt32BE(at)
    types.push(bytes.toString('latin1', at + 4, at + 8))
    // A size of 0 means the rest of the file, and 1 that the size follows as a longer number.
    if (size === 0) at = bytes.length
    else at += size === 1 ? Number(bytes.readBigUInt64BE(at + 8)) : Math.max(size, 8)
  }
  return types[0] === 'ftyp' && types.includes('moov') && at <= bytes.length
}

function isWave(bytes: Buffer) {
  if (bytes.toString('latin1', 0, 4) !== 'RIFF' || bytes.toString('latin1', 8, 12) !== 'WAVE') {
    return false
  }
  return bytes.indexOf('data', 12, 'latin1') > 0
}

const kbits = {
  1: [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
  2: [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
}
const sampleRates = [44_100, 48_000, 32_000]

/** Returns 0 if no part of an MP3 file begins here. */
function mp3PartLength(bytes: Buffer, at: number) {
  if (at + 4 > bytes.length || bytes.readUInt16BE(at) < 0xffe0) return 0
  const [, second = 0, third = 0] = bytes.subarray(at, at + 3)
  const [version, layer] = [(second >> 3) & 3, (second >> 1) & 3]
  const rate = (sampleRates[(third >> 2) & 3] ?? 0) / ([4, 0, 2, 1][version] ?? 0)
  const kbit = kbits[version === 3 ? 1 : 2][third >> 4] ?? 0
  if (layer !== 1 || !kbit || !Number.isFinite(rate) || !rate) return 0
  return Math.floor(((version === 3 ? 144_000 : 72_000) * kbit) / rate) + ((third >> 1) & 1)
}

/** Looks for three parts in a row, since single ones are also found in other data. */
function isMp3(bytes: Buffer) {
  // The title and a picture can come first.
  const [a = 0, b = 0, c = 0, d = 0] = bytes.subarray(6, 10)
  const isTagged = bytes.toString('latin1', 0, 3) === 'ID3'
  const start = isTagged ? 10 + ((a << 21) | (b << 14) | (c << 7) | d) : 0
  for (let at = start; at < Math.min(start + 100_000, bytes.length); at++) {
    const second = at + mp3PartLength(bytes, at)
    if (second === at) continue
    const length = mp3PartLength(bytes, second)
    if (length && mp3PartLength(bytes, second + length)) return true
  }
  return false
}
