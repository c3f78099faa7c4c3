import { AppConstants } from '../edition'
import { isUpload } from './uploads'

/** Where a picture or sound of the content or of a learner lies; full addresses and copies on the device stay. */
export function mediaAddress(path: string) {
  if (isUpload(path)) return AppConstants.serviceBaseUrl + path
  const isWhole = /^([a-z]+:|\/\/)/i.test(path) || path.includes('multimedia/images')
  return isWhole ? path : AppConstants.storageBaseUrl + path.replace(/^\//, '')
}

/** Texts of cards hold pictures as "@PS@", their path and "@PE@". The result is markup. */
export const withPictures = (text: string) =>
  text.replace(
    /@PS@(.*?)@PE@/gs,
    (_, path: string) => `<img src="${mediaAddress(path.trim()).replaceAll('"', '%22')}" alt="">`,
  )
