import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'

/** The types of files that learners may upload, with the characters at the start of each. */
const kinds = [
  { extension: 'jpg', type: 'image/jpeg', begins: /^\xff\xd8\xff/ },
  { extension: 'png', type: 'image/png', begins: /^\x89PNG/ },
  { extension: 'gif', type: 'image/gif', begins: /^GIF8[79]a/ },
  { extension: 'webp', type: 'image/webp', begins: /^RIFF.{4}WEBP/s },
  { extension: 'wav', type: 'audio/wav', begins: /^RIFF.{4}WAVE/s },
  { extension: 'ogg', type: 'audio/ogg', begins: /^OggS/ },
  { extension: 'weba', type: 'audio/webm', begins: /^.E\xdf\xa3/ },
  { extension: 'm4a', type: 'audio/mp4', begins: /^.{4}ftyp(M4A|M4B|mp4|iso|dash)/s },
  { extension: 'aac', type: 'audio/aac', begins: /^\xff[\xf0\xf1\xf8\xf9]/ },
  { extension: 'mp3', type: 'audio/mpeg', begins: /^(ID3|\xff[\xe2-\xfb])/ },
] as const

export interface UploadKind {
  readonly path: string
  readonly type: string
}

/**
 * The path and type of a picture or recording; nothing for other files. The path contains a hash of
 * the content, so a device can determine it offline, and nobody can replace the file by another one.
 */
export function uploadOf(bytes: Uint8Array): UploadKind | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, 16))
  const kind = kinds.find(({ begins }) => begins.test(start))
  if (!kind) return undefined
  const { extension, type } = kind
  return { path: `uploads/${bytesToHex(sha256(bytes)).slice(0, 40)}.${extension}`, type }
}
