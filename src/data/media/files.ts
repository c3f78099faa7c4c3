import { AppConstants } from '../../../shared/basics/constants'
import { mediaAddress } from '../../../shared/basics/media'
import { isUpload } from '../../../shared/basics/uploads'
import { WaitingUpload } from '../../../shared/records'
import { download } from '../../core/download'
import { userId } from '../../core/session'
import { mediaFiles } from '../../device/media-files'
import { network } from '../../device/network'
import { databases } from '../sync/databases'
import { Mutex } from '../sync/mutex'

const { serviceBaseUrl, storageBaseUrl } = AppConstants

/** The path of a file that a learner uploaded, or nothing for other addresses. */
function uploadPath(address: string) {
  const path = address.startsWith(serviceBaseUrl) ? address.slice(serviceBaseUrl.length) : ''
  return isUpload(path) ? path : undefined
}

/** Only sounds and pictures of cards are stored on the device, not those of other sites. */
const isKept = (address: string) =>
  mediaFiles.areHere && (address.startsWith(storageBaseUrl) || uploadPath(address) !== undefined)

/**
 * The name under which a file is stored. It includes the folders of the address, so that a/1.png and
 * b/1.png don't collide.
 */
export function mediaName(address: string): string {
  const place = address.startsWith(storageBaseUrl)
    ? address.slice(storageBaseUrl.length)
    : address.replace(/^[a-z]*:?\/\//i, '')
  return `${/\.mp3$/i.test(place) ? 'sound' : 'images'}/${place}`
}

/** The address of the stored copy, or the original address if there is none. */
export async function mediaSource(address: string): Promise<string> {
  const waiting = await waitingContent(address)
  if (waiting) return waiting
  if (!isKept(address)) return address
  return (await mediaFiles.find(mediaName(address)).catch(console.warn)) ?? address
}

/** Whether the file is available offline. */
export const isMediaHere = async (address: string) =>
  address.startsWith('data:') || (await mediaSource(address)) !== address

export const waitingUploadId = (path: string, userId: string) => `${path} ${userId}`

/** Files that wait for upload exist only in the database. */
async function waitingContent(address: string) {
  const path = uploadPath(address)
  if (!path) return undefined
  const store = databases().learner.store(WaitingUpload)
  const id = waitingUploadId(path, userId())
  const [waiting] = await store.load('id = ?', [id]).catch((): WaitingUpload[] => [])
  return waiting?.content
}

/** The paths of all uploaded files in the records. */
export const uploadsIn = (records: readonly object[]) =>
  new Set(JSON.stringify(records).match(/uploads\/[0-9a-f]{40}\.[a-z0-9]+/g))

/** Downloads files that the learner added on another device, so that they are available offline. */
export async function keepUploadsOf(records: readonly object[], signal: AbortSignal) {
  for (const path of uploadsIn(records)) {
    const address = mediaAddress(path)
    if (await mediaFiles.has(mediaName(address))) continue
    if (signal.aborted || !(await network.isCheap())) return
    await keepMedia(address).catch(console.warn)
  }
}

const downloads = new Mutex()
const running = new Map<string, Promise<void>>()

/**
 * Stores a file of the content. Downloads run one at a time, and the same file isn't downloaded twice
 * at once.
 */
export async function keepMedia(address: string): Promise<void> {
  if (!isKept(address)) return
  let keeping = running.get(address)
  if (!keeping) {
    keeping = downloads
      .runExclusive(async () => {
        const name = mediaName(address)
        if ((await mediaFiles.find(name)) || (await waitingContent(address))) return
        await mediaFiles.save(name, await download(address))
      })
      .finally(() => running.delete(address))
    running.set(address, keeping)
  }
  return keeping
}
