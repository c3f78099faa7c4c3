import { createHash } from 'node:crypto'
import { basename, extname } from 'node:path'
import { zipSync } from 'fflate'
import type { Content } from './content'
import { bytesOf, type Files } from './files'
import { playNotes } from './melody'
import type { Question } from './question'
import { findSound } from './sounds'

/** The folder for a topic's recordings: `arts/intervals` for `arts/intervals.txt`. */
const folderOf = (source: string) => source.replace(/\.txt$/, '')

/**
 * The path of a recording. It depends on the content, since devices keep recordings that they have
 * downloaded.
 */
function soundPath(source: string, content: string, extension: string) {
  const name = createHash('sha256').update(content).digest('hex').slice(0, 12)
  return `${folderOf(source)}/${name}${extension}`
}

interface Recording {
  path: string
  load: () => Buffer
}

/** The recordings for the sides of a question's card: notes that are played, or a file. */
function recordingsOf(source: string, { notes, sounds }: Question, files: Files) {
  const recorded = (name: string | undefined): Recording | undefined => {
    const address = name && findSound(files, name)
    if (!address) return undefined
    const path = soundPath(source, address, extname(name).toLowerCase())
    return { path, load: () => bytesOf(address) }
  }
  const played = notes && { path: soundPath(source, notes, '.wav'), load: () => playNotes(notes) }
  return { front: played || recorded(sounds?.front), back: recorded(sounds?.back) }
}

/** The fields of a card that name its recordings. */
export function soundsOf(source: string, question: Question, files: Files) {
  const { front, back } = recordingsOf(source, question, files)
  return { ...(front && { frontSound: front.path }), ...(back && { backSound: back.path }) }
}

const archivePath = (source: string) => `${folderOf(source)}.zip`

/** All recordings of a topic, each once. */
function allRecordings(source: string, questions: readonly Question[], files: Files) {
  const found = questions
    .flatMap(question => [question, ...question.parts])
    .flatMap(question => Object.values(recordingsOf(source, question, files)))
    .filter(recording => recording !== undefined)
  return new Map(found.map(({ path, load }) => [path, load]))
}

/** The list of archives in a topic's description, with which the app downloads all recordings at once. */
export const archivesOf = (source: string, questions: readonly Question[], files: Files) =>
  allRecordings(source, questions, files).size ? JSON.stringify({ audio: archivePath(source) }) : ''

/** The earliest time that zip files support. */
const noTime = new Date(1980, 0, 1)

/** The recordings, both as single files and as an archive for each topic, by path. */
export function makeMedia({ questions }: Content, files: Files): Map<string, Buffer> {
  const media = new Map<string, Buffer>()
  for (const [source, asked] of questions) {
    const sounds = [...allRecordings(source, asked, files)].map(
      ([path, load]) => [path, load()] as const,
    )
    if (!sounds.length) continue
    for (const [path, sound] of sounds) media.set(path, sound)
    // Archives have the same folders as the single files.
    const folder = `${basename(folderOf(source))}/`
    const packed = Object.fromEntries(
      sounds.map(([path, sound]) => [folder + basename(path), sound] as const),
    )
    media.set(archivePath(source), Buffer.from(zipSync(packed, { level: 9, mtime: noTime })))
  }
  return media
}
