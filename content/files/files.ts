import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, dirname, extname, join, relative } from 'node:path'
import { plainLetters } from '../../shared/basics/accents'
import { EditionConfig } from '../../shared/editions/config'
import type { Edition } from '../../shared/editions/edition'
import { general } from '../../shared/editions/general'

/**
 * The text of each file, by its path relative to the source folder, with slashes. Photographs and recordings
 * are data addresses.
 */
export type Files = ReadonlyMap<string, string>

/** The folder with the content of an edition. */
export const editionFolder = ({ contentFolder }: Pick<Edition, 'contentFolder'>) =>
  join(import.meta.dirname, '..', contentFolder)

export const sharedFolder = editionFolder(general)
/** That of the edition that is being built. */
export const sourceFolder = editionFolder(EditionConfig)

export const readFiles = (folder: string): Files =>
  new Map(sourceFiles(folder).map(path => [sameLetters(path), read(folder, path)]))

/** The pages that open outside the app, with the files that they use, as they are. */
export const readDocuments = (folder: string) =>
  new Map(
    sourceFiles(folder)
      .filter(path => path.startsWith('documents/'))
      .map(path => [sameLetters(path), readFileSync(join(folder, path))]),
  )

const sourceFiles = (folder: string) => listFiles(folder).filter(path => !isLeftover(path))

/** Files that other programs and systems leave in folders. */
const isLeftover = (path: string) =>
  /(^|\/)(\.|~\$|#|Icon\r|Thumbs\.db|desktop\.ini)|(~|\.(bak|orig|swp|tmp))$/i.test(path)

export const listFiles = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => relative(folder, join(entry.parentPath, entry.name)).replaceAll('\\', '/'))
    .sort()

/** Writes a file, and makes its folder if there is none. */
export function writeFile(path: string, bytes: string | Buffer) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, bytes)
}

function read(folder: string, path: string) {
  const bytes = readFileSync(join(folder, path))
  const type = typeOf(path, { ...photographs, ...recordings })
  return type ? addressOf(type, bytes) : textIn(bytes)
}

/** The same letter can be stored in two ways, which look alike: as one character, or with its accent apart. */
export const sameLetters = (text: string) => text.normalize('NFC')

/**
 * The text of a file without what word processors hide in it: marks at its start, and places where a word may
 * be divided. All line breaks become the same. Files are in UTF-8, or begin with the sign of UTF-16.
 */
export function textIn(bytes: Buffer) {
  const isWide = bytes[0] === 0xff && bytes[1] === 0xfe
  return sameLetters(bytes.toString(isWide ? 'utf16le' : 'utf8'))
    .replace(/[\u00AD\u200B\u2060\uFEFF]/g, '')
    .replace(/\r\n?|[\v\f\u0085\u2028\u2029]/g, '\n')
}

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

/** The lines of a list with their numbers, without comments and empty ones. */
export const writtenLines = (text: string) =>
  text.split(/\r?\n/).flatMap((raw, index) => {
    const content = raw.trim()
    return content && !raw.startsWith('#') ? [{ content, line: index + 1 }] : []
  })

/** Asks whether a file was meant that has the same name, but for its folder, ending, accents or capital letters. */
export function askForSimilar(files: Files, path: string, folder = '') {
  const nameOf = (each: string) => plainLetters(basename(each, extname(each)))
  const similar = [...files.keys()].find(
    each => each.startsWith(folder) && nameOf(each) === nameOf(path),
  )
  return similar ? `; is it "${similar.slice(folder.length)}"?` : ''
}

const openMerge = 'keep what is right, and remove the lines that begin with <<<, === and >>>'
const unreadable: readonly [RegExp, string][] = [
  [/\uFFFD/, 'unreadable letters; save the file as UTF-8'],
  [/^<{7} /m, `two people have changed this; ${openMerge}`],
]

/** Finds why a text file can't be read at all, with the line. */
export function fileProblem(path: string, text: string) {
  if (!/\.(html|md|svg|txt)$/i.test(path)) return undefined
  for (const [sign, reason] of unreadable) {
    const at = text.search(sign)
    if (at >= 0) return { line: text.slice(0, at).split('\n').length, reason }
  }
  return undefined
}
