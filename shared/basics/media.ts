import { AppConstants } from './constants'
import { replacePictures } from './picture-marks'
import { isUpload } from './uploads'

/** The address of a picture or sound. Full addresses and data addresses are returned unchanged. */
export function mediaAddress(path: string) {
  if (isUpload(path)) return AppConstants.serviceBaseUrl + path
  const isWhole = /^([a-z]+:|\/\/)/i.test(path) || path.includes('multimedia/images')
  return isWhole ? path : AppConstants.storageBaseUrl + path.replace(/^\//, '')
}

/** Converts the pictures in a card's text to HTML. */
export const withPictures = (text: string) =>
  replacePictures(
    text,
    path => `<img src="${mediaAddress(path.trim()).replaceAll('"', '%22')}" alt="">`,
  )

/** The recording of an English word of the vocabulary, or the archive of a category. */
export const wordSound = (name: string) => `vocabulary/audio_16/${name}`

/** Whether a recording or an archive only has what many devices can say themselves. */
export const isSpeech = (path: string) => /^(speech|vocabulary\/audio_16)\//.test(path)
