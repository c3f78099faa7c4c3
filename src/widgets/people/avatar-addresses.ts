import { mediaAddress } from '../../model/basics/media'
import { isUpload } from '../../model/basics/uploads'
import { AppConstants, EditionConfig } from '../../model/edition'

/**
 * Where the picture of a user may lie, the likeliest place first. Users are stored with a whole
 * address, the path of an upload, their id in the social network (digits only), or with the name of a file.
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
