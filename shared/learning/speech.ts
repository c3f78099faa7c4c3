import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { plainText } from '../basics/plain-text'

/**
 * The path of the recording of an English text, for devices without an English voice. It depends on the
 * text, since devices keep recordings that they have downloaded.
 */
export const speechPath = (text: string) =>
  `speech/${bytesToHex(sha256(utf8ToBytes(plainText(text).toLowerCase()))).slice(0, 12)}.mp3`
