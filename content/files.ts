import { readdirSync, readFileSync } from 'node:fs'
import { extname, join, relative } from 'node:path'
import { EditionConfig } from '../src/model/edition'
import { general } from '../src/model/editions/general'

/**
 * The text of each file, by its path relative to the source folder, with slashes. Photographs and recordings
 * are data addresses.
 */
export type Files = ReadonlyMap<string, string>

export const sharedFolder = join(import.meta.dirname, general.contentFolder)
/** The source folder of the edition that is being built. */
export const sourceFolder = join(import.meta.dirname, EditionConfig.contentFolder)

export const listFiles = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => relative(folder, join(entry.parentPath, entry.name)).replaceAll('\\', '/'))
    .sort()

const photographs: Readonly<Record<string, string>> = {
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.png': 'image/png',
  '.webp': 'image/webp',
}
/** The formats that all browsers play. */
const recordings: Readonly<Record<string, string>> = {
  '.m4a': 'audio/mp4',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
}
const typeOf = (path: string, types: Readonly<Record<string, string>>) =>
  types[extname(path).toLowerCase()]

export const isPhotograph = (path: string) => typeOf(path, photographs) !== undefined
export const isRecording = (path: string) => typeOf(path, recordings) !== undefined

export const addressOf = (type: string, bytes: Buffer) =>
  `data:${type};base64,${bytes.toString('base64')}`
/** The content of a data address made by `addressOf`. */
export const bytesOf = (address: string) =>
  Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')

/** Files that other programs and systems leave in folders. */
const isLeftover = (path: string) =>
  /(^|\/)(\.|~\$|#|Icon\r|Thumbs\.db|desktop\.ini)|(~|\.(bak|orig|swp|tmp))$/i.test(path)

/** The same letter can be stored in two ways, which look alike: as one character, or with its accent apart. */
const sameLetters = (text: string) => text.normalize('NFC')

function read(folder: string, path: string) {
  const bytes = readFileSync(join(folder, path))
  const type = typeOf(path, { ...photographs, ...recordings })
  // Some programs begin a text with an invisible mark.
  return type ? addressOf(type, bytes) : sameLetters(bytes.toString().replace(/^\uFEFF/, ''))
}

const sourceFiles = (folder: string) => listFiles(folder).filter(path => !isLeftover(path))

export const readFiles = (folder: string): Files =>
  new Map(sourceFiles(folder).map(path => [sameLetters(path), read(folder, path)]))

/** The pages that open outside the app, with the files that they use, as they are. */
export const readDocuments = (folder: string) =>
  new Map(
    sourceFiles(folder)
      .filter(path => path.startsWith('documents/'))
      .map(path => [sameLetters(path), readFileSync(join(folder, path))]),
  )

/** The line in which text has another encoding than UTF-8; 0 if there is none. */
export function wronglyEncodedLine(path: string, text: string) {
  const at = /\.(html|md|svg|txt)$/i.test(path) ? text.indexOf('\uFFFD') : -1
  return at < 0 ? 0 : text.slice(0, at).split('\n').length
}
