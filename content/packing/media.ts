import { createHash } from 'node:crypto'
import { extname, posix } from 'node:path'
import { zipSync } from 'fflate'
import { groupBy } from '../../shared/basics/group'
import { wordSound } from '../../shared/basics/media'
import { bytesOf, type Files } from '../files/files'
import { playNotes } from '../files/melody'
import { findSound } from '../files/sounds'
import type { Question } from '../questions/question'
import type { Content } from '../reading/content'
import { findSpeech, type Speech, topicSpeech, wordSpeech } from '../reading/speech'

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

const speechArchive = (name: string) => `speech/${name.replaceAll('/', '-')}.zip`

/** The list of archives in a topic's description, with which the app downloads all recordings at once. */
export function archivesOf(
  source: string,
  questions: readonly Question[],
  files: Files,
  speech: readonly Speech[] = [],
) {
  const archives = {
    ...(allRecordings(source, questions, files).size && { audio: archivePath(source) }),
    ...(findSpeech(files, speech).length && { speech: speechArchive(folderOf(source)) }),
  }
  return Object.keys(archives).length ? JSON.stringify(archives) : ''
}

/** The earliest time that zip files support. */
const noTime = new Date(1980, 0, 1)

type Sounds = readonly (readonly [path: string, sound: Buffer])[]

/** Adds an archive, which has the same folders as the single files. */
function withArchive(archive: string, sounds: Sounds): Sounds {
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
  const media = [...content.questions].flatMap(([source, asked]) => {
    const sounds = [...allRecordings(source, asked, files)].map(
      ([path, load]) => [path, load()] as const,
    )
    const spoken = findSpeech(files, speech.get(source) ?? [])
    return [
      ...(sounds.length ? withArchive(archivePath(source), sounds) : []),
      ...(spoken.length ? withArchive(speechArchive(folderOf(source)), spoken) : []),
    ]
  })
  return new Map(media)
}

/**
 * The recordings of the vocabulary, by path, with archives for each category. The examples are only heard
 * in listening editions.
 */
export function makeWordMedia(files: Files, withExamples: boolean): Map<string, Buffer> {
  const categories = groupBy(wordSpeech(files), ({ groupId }) => groupId)
  const media = [...categories].flatMap(([groupId, words]) => {
    const examples = words.map(({ example }) => ({ text: example }))
    const sounds = words.flatMap(({ id, word }) =>
      findSpeech(files, [{ text: word }]).map(
        ([, sound]) => [wordSound(`${id}.mp3`), sound] as const,
      ),
    )
    return [
      ...withArchive(wordSound(`${groupId}.zip`), sounds),
      ...(withExamples
        ? withArchive(speechArchive(`words/${groupId}`), findSpeech(files, examples))
        : []),
    ]
  })
  return new Map(media)
}
