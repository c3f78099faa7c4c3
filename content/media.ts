import { createHash } from 'node:crypto'
import { basename } from 'node:path'
import { zipSync } from 'fflate'
import type { Content } from './content'
import { playNotes } from './melody'
import type { Question } from './question'

/** The folder for a topic's recordings: `arts/intervals` for `arts/intervals.txt`. */
const folderOf = (source: string) => source.replace(/\.txt$/, '')

/**
 * The path of a recording. It depends on the notes, since devices keep recordings that they have
 * downloaded.
 */
export function soundPath(source: string, notes: string) {
  const name = createHash('sha256').update(notes).digest('hex').slice(0, 12)
  return `${folderOf(source)}/${name}.wav`
}

const archivePath = (source: string) => `${folderOf(source)}.zip`

const notesOf = (questions: readonly Question[]) => [
  ...new Set(questions.flatMap(({ notes }) => notes ?? [])),
]

/** The list of archives in a topic's description, with which the app downloads all recordings at once. */
export const archivesOf = (source: string, questions: readonly Question[]) =>
  notesOf(questions).length ? JSON.stringify({ audio: archivePath(source) }) : ''

/** The earliest time that zip files support. */
const noTime = new Date(1980, 0, 1)

/** The recordings, both as single files and as an archive for each topic, by path. */
export function makeMedia({ questions }: Content): Map<string, Buffer> {
  const media = new Map<string, Buffer>()
  for (const [source, asked] of questions) {
    const sounds = notesOf(asked).map(
      notes => [soundPath(source, notes), playNotes(notes)] as const,
    )
    if (!sounds.length) continue
    for (const [path, sound] of sounds) media.set(path, sound)
    // Archives have the same folders as the single files.
    const folder = `${basename(folderOf(source))}/`
    const files = Object.fromEntries(
      sounds.map(([path, sound]) => [folder + basename(path), sound] as const),
    )
    media.set(archivePath(source), Buffer.from(zipSync(files, { level: 9, mtime: noTime })))
  }
  return media
}
