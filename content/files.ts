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

function read(folder: string, path: string) {
  const bytes = readFileSync(join(folder, path))
  const type = typeOf(path, { ...photographs, ...recordings })
  return type ? addressOf(type, bytes) : bytes.toString()
}

export const readFiles = (folder: string): Files =>
  new Map(listFiles(folder).map(path => [path, read(folder, path)]))
