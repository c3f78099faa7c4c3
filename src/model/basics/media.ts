import { AppConstants } from '../edition'
import { isUpload } from './uploads'

/** The address of a picture or sound. Full addresses and data addresses are returned unchanged. */
export function mediaAddress(path: string) {
  if (isUpload(path)) return AppConstants.serviceBaseUrl + path
  const isWhole = /^([a-z]+:|\/\/)/i.test(path) || path.includes('multimedia/images')
  return isWhole ? path : AppConstants.storageBaseUrl + path.replace(/^\//, '')
}

/** Converts pictures in card texts, which are written as "@PS@path@PE@", to HTML. */
export const withPictures = (text: string) =>
  text.replace(
    /@PS@(.*?)@PE@/gs,
    (_, path: string) => `<img src="${mediaAddress(path.trim()).replaceAll('"', '%22')}" alt="">`,
  )
