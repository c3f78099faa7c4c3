import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { encryptDes } from './des'

/**
 * The value that is sent to the service instead of the password. It is no protection in itself: the
 * connection is encrypted, and the service stores only a salted hash of this value.
 */
export function passwordValue(account: string, password: string): string {
  const key = bytesToHex(md5(utf8ToBytes(`${account.toLowerCase()}.${password}`)))
  const cipher = encryptDes(utf8ToBytes(password), utf8ToBytes(key))
  return btoa(String.fromCharCode(...cipher))
}
