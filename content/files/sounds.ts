import { askForSimilar, bytesOf, type Files, isRecording } from './files'
import { isPlayable } from './recordings'

/** A recording in `sounds/`, as a data address. */
export const findSound = (files: Files, name: string) => files.get(`sounds/${name}`)

/** Why a recording can't be used; nothing if it can. */
export function soundProblem(files: Files, name: string) {
  if (!isRecording(name)) return `"${name}" is no MP3, M4A or WAV file, which all devices play`
  const sound = findSound(files, name)
  if (sound === undefined) {
    return `the recording "${name}" isn't in sounds/${askForSimilar(files, name, 'sounds/')}`
  }
  return isPlayable(name, bytesOf(sound)) ? undefined : `the recording "${name}" is damaged`
}
