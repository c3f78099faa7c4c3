import { isSpeech, mediaAddress } from '../../../shared/basics/media'
import { MediaDownloaded, type Topic } from '../../../shared/records'
import { parseJson } from '../../../shared/records/json'
import { download } from '../../core/download'
import { mediaFiles } from '../../device/media-files'
import { speech } from '../../device/speech'
import { databases } from '../sync/databases'
import { mediaName } from './files'

const done = 3

/** Limits the size of a download, so that a faulty one can't fill the phone's storage. */
const longestArchive = 200 * 1024 * 1024
const longestContent = 2 * longestArchive

export interface ArchiveProgress {
  /** The number of the archive that is being downloaded, counted from 1. */
  readonly number: number
  readonly count: number
  readonly part: number
}

/**
 * The addresses of the topic's archives, which are listed in its description. Recorded speech is only for
 * devices without an English voice.
 */
export async function archivesOf({ description }: Topic): Promise<string[]> {
  const links = description.trimStart().startsWith('{') ? parseJson(description) : undefined
  const { audio, image, speech: spoken } = (links ?? {}) as Record<string, unknown>
  const paths = [audio, image, spoken].flatMap(link => (typeof link === 'string' && link) || [])
  const isSilent = !paths.some(isSpeech) || !(await speech.hasVoice('en-US'))
  return paths.filter(path => isSilent || !isSpeech(path)).map(mediaAddress)
}

export async function hasMedia(topic: Topic): Promise<boolean> {
  const store = databases().learner.store(MediaDownloaded)
  const [record] = await store.load('id = ?', [topic.id])
  return record?.status === done
}

/**
 * Downloads all sounds and pictures of a topic. Throws when an archive fails; the topic then counts as
 * not downloaded, and a retry with the same `kept` skips the finished archives.
 */
export async function downloadMedia(
  topic: Topic,
  onProgress: (progress: ArchiveProgress) => void,
  signal?: AbortSignal,
  kept = new Set<string>(),
): Promise<void> {
  const archives = await archivesOf(topic)
  for (const [index, address] of archives.entries()) {
    const tell = (part: number) => onProgress({ number: index + 1, count: archives.length, part })
    if (kept.has(address)) continue
    tell(0)
    const asked = { onProgress: tell, signal, longest: longestArchive }
    const archive = await download(secure(address), asked)
    await unpack(address, new Uint8Array(await archive.arrayBuffer()), signal)
    kept.add(address)
  }
  signal?.throwIfAborted()
  const record = MediaDownloaded.create({ id: topic.id, status: done })
  await databases().learner.store(MediaDownloaded).save([record])
}

/** Uses HTTPS, so that nobody can replace an archive's files on their way. */
function secure(address: string): string {
  const url = new URL(address, globalThis.location?.href)
  if (url.protocol === 'http:' && url.origin !== globalThis.location?.origin)
    url.protocol = 'https:'
  return url.href
}

/** Saves the files in the folder of their archive's address, since cards refer to them there. */
async function unpack(address: string, archive: Uint8Array, signal?: AbortSignal) {
  const { unzip } = await import('fflate')
  let length = 0
  const filter = ({ originalSize }: { originalSize: number }) => {
    length += originalSize
    return length <= longestContent
  }
  const files = await new Promise<Record<string, Uint8Array>>((resolve, reject) => {
    unzip(archive, { filter }, (error, found) => (error ? reject(error) : resolve(found)))
  })
  if (length > longestContent) throw new Error(`${address} holds too much`)
  const paths = Object.keys(files).filter(path => !path.endsWith('/'))
  const stray = paths.find(leavesFolder)
  if (stray !== undefined) throw new Error(`${address} has a file outside its folder: ${stray}`)
  const folder = address.slice(0, address.lastIndexOf('/') + 1)
  for (const path of paths) {
    signal?.throwIfAborted()
    const type = /\.svg$/i.test(path) ? 'image/svg+xml' : ''
    const content = new Blob([files[path] as Uint8Array<ArrayBuffer>], { type })
    await mediaFiles.save(mediaName(folder + path), content)
  }
}

const leavesFolder = (path: string) =>
  /^([a-z]:|[\\/])/i.test(path) || path.split(/[\\/]/).includes('..')
