import { AppConstants } from './constants'
import { isUpload } from './uploads'

/** The address of a picture or sound. Full addresses and data addresses are returned unchanged. */
export function mediaAddress(path: string) {
  if (isUpload(path)) return AppConstants.serviceBaseUrl + path
  const isWhole = /^([a-z]+:|\/\/)/i.test(path) || path.includes('multimedia/images')
  return isWhole ? path : AppConstants.storageBaseUrl + path.replace(/^\//, '')
}

/**
 * Converts pictures in card texts, which are written as "@PS@path@PE@", to HTML. One without an end is matched as a
 * whole and kept, since looking for the end again from each beginning would take very long.
 */
export const withPictures = (text: string) =>
  text.replace(/@PS@(.*?)(@PE@|$)/gs, (whole, path: string, end: string) =>
    end ? `<img src="${mediaAddress(path.trim()).replaceAll('"', '%22')}" alt="">` : whole,
  )

/** The recording of an English word of the vocabulary, or the archive of a category. */
export const wordSound = (name: string) => `vocabulary/audio_16/${name}`

/** Whether a recording or an archive only has what many devices can say themselves. */
export const isSpeech = (path: string) => /^(speech|vocabulary\/audio_16)\//.test(path)
