import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { encryptDes } from './des'

/**
 * What the service gets in place of a password, and knows accounts by. It protects nothing on its
 * way: the connection does that, and the service stores only a salted hash of it.
 */
export function passwordValue(account: string, password: string): string {
  const key = bytesToHex(md5(utf8ToBytes(`${account.toLowerCase()}.${password}`)))
  const cipher = encryptDes(utf8ToBytes(password), utf8ToBytes(key))
  return btoa(String.fromCharCode(...cipher))
}
