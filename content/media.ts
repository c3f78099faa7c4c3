import { createHash } from 'node:crypto'
import { basename } from 'node:path'
import { zipSync } from 'fflate'
import type { Content } from './content'
import { playNotes } from './melody'
import type { Question } from './question'

/** `arts/intervals` for the topic of `arts/intervals.txt`. */
const folderOf = (source: string) => source.replace(/\.txt$/, '')

/** Where a card finds its recording. Other notes get another name, since devices keep what they have heard. */
export function soundPath(source: string, notes: string) {
  const name = createHash('sha256').update(notes).digest('hex').slice(0, 12)
  return `${folderOf(source)}/${name}.wav`
}

const archivePath = (source: string) => `${folderOf(source)}.zip`

const notesOf = (questions: readonly Question[]) => [
  ...new Set(questions.flatMap(({ notes }) => notes ?? [])),
]

/** What a topic says of its archives, so that learners can take all its recordings along. */
export const archivesOf = (source: string, questions: readonly Question[]) =>
  notesOf(questions).length ? JSON.stringify({ audio: archivePath(source) }) : ''

/** Zip files can tell no time before this one. */
const noTime = new Date(1980, 0, 1)

/** The recordings, each by itself and those of a topic together, by the path under which the app asks for them. */
export function makeMedia({ questions }: Content): Map<string, Buffer> {
  const media = new Map<string, Buffer>()
  for (const [source, asked] of questions) {
    const sounds = notesOf(asked).map(
      notes => [soundPath(source, notes), playNotes(notes)] as const,
    )
    if (!sounds.length) continue
    for (const [path, sound] of sounds) media.set(path, sound)
    // Files lie in an archive as they do beside it.
    const folder = `${basename(folderOf(source))}/`
    const files = Object.fromEntries(
      sounds.map(([path, sound]) => [folder + basename(path), sound] as const),
    )
    media.set(archivePath(source), Buffer.from(zipSync(files, { level: 9, mtime: noTime })))
  }
  return media
}
