import { createHash } from 'node:crypto'
import { extname, posix } from 'node:path'
import { zipSync } from 'fflate'
import { groupBy } from '../../shared/basics/group'
import { wordSound } from '../../shared/basics/media'
import { bytesOf, type Files } from '../files/files'
import { playNotes } from '../files/melody'
import { findRecording, type Recording } from '../files/recordings'
import { type Question, withParts } from '../questions/question'
import type { Content } from '../reading/content'
import { type Speech, speechRecordings, topicSpeech } from '../reading/speech'
import { englishWords, readVocabulary } from '../words/vocabulary'

/** The folder for a topic's recordings: `arts/intervals` for `arts/intervals.txt`. */
const folderOf = (source: string) => source.replace(/\.txt$/, '')

/**
 * The path of a recording. It depends on the content, since devices keep recordings that they have
 * downloaded.
 */
function pathOf(source: string, content: string, extension: string) {
  const name = createHash('sha256').update(content).digest('hex').slice(0, 12)
  return `${folderOf(source)}/${name}${extension}`
}

/** The recordings for the sides of a question's card: notes that are played, or a file. */
function recordingsOf(source: string, { notes, sounds }: Question, files: Files) {
  const recorded = (name: string | undefined): Recording | undefined => {
    const address = name && findRecording(files, name)
    if (!address) return undefined
    const path = pathOf(source, address, extname(name).toLowerCase())
    return { path, load: () => bytesOf(address) }
  }
  const played = notes && { path: pathOf(source, notes, '.wav'), load: () => playNotes(notes) }
  return { front: played || recorded(sounds?.front), back: recorded(sounds?.back) }
}

/** The fields of a card that name its recordings. */
export function soundFields(source: string, question: Question, files: Files) {
  const { front, back } = recordingsOf(source, question, files)
  return { ...(front && { frontSound: front.path }), ...(back && { backSound: back.path }) }
}

const speechArchive = (name: string) => `speech/${name.replaceAll('/', '-')}.zip`

/** The archives in which learners download a topic's recordings, by kind, with what is in them. */
export function archivesOf(
  source: string,
  questions: readonly Question[],
  files: Files,
  speech: readonly Speech[] = [],
) {
  const recordings = withParts(questions)
    .flatMap(question => Object.values(recordingsOf(source, question, files)))
    .filter(recording => recording !== undefined)
  const spoken = speech.map(({ text }) => text)
  return Object.entries({
    audio: { path: `${folderOf(source)}.zip`, recordings },
    speech: { path: speechArchive(folderOf(source)), recordings: speechRecordings(files, spoken) },
  }).filter(([, archive]) => archive.recordings.length)
}

/** How a topic's description lists its archives; empty if there are none. */
export function describeArchives(archives: ReturnType<typeof archivesOf>) {
  const paths = Object.fromEntries(archives.map(([kind, { path }]) => [kind, path]))
  return archives.length ? JSON.stringify(paths) : ''
}

/** The earliest time that zip files support. */
const noTime = new Date(1980, 0, 1)

/** The files of these recordings by path, and their archive, which has the same folders. */
function withArchive(archive: string, recordings: readonly Recording[]): [string, Buffer][] {
  const loaders = new Map(recordings.map(({ path, load }) => [path, load]))
  const sounds = [...loaders].map(([path, load]): [string, Buffer] => [path, load()])
  const inside = sounds.map(([path, sound]) => {
    // MP3 files hardly get smaller.
    const options = { level: extname(path) === '.mp3' ? 0 : 9 } as const
    return [posix.relative(posix.dirname(archive), path), [sound, options]]
  })
  const packed = zipSync(Object.fromEntries(inside), { mtime: noTime })
  return [...sounds, [archive, Buffer.from(packed)]]
}

/** The recordings of all topics, by path. */
export function makeMedia(content: Content, files: Files): Map<string, Buffer> {
  const speech = topicSpeech(content)
  const archives = [...content.topics].flatMap(([source, { questions }]) =>
    archivesOf(source, questions, files, speech.get(source)),
  )
  return new Map(archives.flatMap(([, { path, recordings }]) => withArchive(path, recordings)))
}

/**
 * The recordings of the vocabulary, by path, with archives for each group. The examples are only heard
 * in listening editions.
 */
export function makeWordMedia(files: Files, withExamples: boolean): Map<string, Buffer> {
  const groups = groupBy(englishWords(readVocabulary(files)), ({ groupId }) => groupId)
  const media = [...groups].flatMap(([groupId, words]) => {
    const sounds = words.flatMap(({ mediaId, word }) =>
      speechRecordings(files, [word]).map(each => ({
        ...each,
        path: wordSound(`${mediaId}.mp3`),
      })),
    )
    const examples = words.map(({ example }) => example)
    return [
      ...withArchive(wordSound(`${groupId}.zip`), sounds),
      ...(withExamples
        ? withArchive(speechArchive(`words/${groupId}`), speechRecordings(files, examples))
        : []),
    ]
  })
  return new Map(media)
}
