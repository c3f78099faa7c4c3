import { encryptDes } from './des'
import { md5 } from './md5'

/**
 * What the service gets in place of a password, and knows accounts by. It protects nothing on its
 * way: the connection does that, and the service stores only a salted hash of it.
 */
export function passwordValue(account: string, password: string): string {
  const encoder = new TextEncoder()
  const key = md5(`${account.toLowerCase()}.${password}`)
  const cipher = encryptDes(encoder.encode(password), encoder.encode(key))
  return btoa(String.fromCharCode(...cipher))
}
