import { AppConstants } from '../../../shared/basics/constants'
import { mediaAddress } from '../../../shared/basics/media'
import { isUpload } from '../../../shared/basics/uploads'
import { EditionConfig } from '../../../shared/editions/config'

/**
 * The possible addresses of a user's picture, the most likely first. The stored reference can be a
 * full address, the path of an upload, an id in the social network (digits only) or a file name.
 */
export function avatarAddresses(reference: string) {
  if (!reference) return []
  if (isUpload(reference)) return [mediaAddress(reference)]
  if (/^(https?:|data:|blob:|\/|images\/)/.test(reference)) return [reference]
  const family = `${AppConstants.storageBaseUrl}${EditionConfig.productFamily}/`
  const file = encodeURIComponent(reference)
  const stored = `${family}images/${file}?ignoreCache=1`
  return /^\d+$/.test(reference)
    ? [`https://graph.facebook.com/${reference}/picture?width=100`, stored]
    : [stored, `${family}${file}`]
}
