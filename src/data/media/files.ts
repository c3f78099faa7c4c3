import { mediaFiles } from '../../device/media-files'
import { AppConstants } from '../../model/edition'
import { mediaAddress } from '../../model/media'
import { Turns } from '../turns'
import { download } from './download'

const isKept = (address: string) => address.startsWith(AppConstants.storageBaseUrl)

/**
 * The name under which a picture or sound is kept. It has the folders of its address, so that a/1.png
 * and b/1.png are two.
 */
export function mediaName(path: string): string {
  const address = mediaAddress(path)
  const { storageBaseUrl } = AppConstants
  const place = address.startsWith(storageBaseUrl)
    ? address.slice(storageBaseUrl.length)
    : address.replace(/^[a-z]*:?\/\//i, '')
  return `${/\.mp3$/i.test(place) ? 'sound' : 'images'}/${place}`
}

/** The copy on the device when there is one, and otherwise the address that the content names. */
export async function mediaSource(path: string): Promise<string> {
  const address = mediaAddress(path)
  if (!isKept(address)) return address
  const kept = await mediaFiles.find(mediaName(path)).catch(console.warn)
  return kept ?? address
}

const downloads = new Turns()
const running = new Map<string, Promise<void>>()

/** Keeps a picture or sound of the content on the device. Files come one after the other, and each only once at a time. */
export function keepMedia(path: string, onProgress?: (part: number) => void): Promise<void> {
  if (!isKept(mediaAddress(path)) || !mediaFiles.areHere) return Promise.resolve()
  const name = mediaName(path)
  let keeping = running.get(name)
  if (!keeping) {
    keeping = downloads
      .take(async () => {
        if (await mediaFiles.find(name)) return
        await mediaFiles.save(name, await download(mediaAddress(path), { onProgress }))
      })
      .finally(() => running.delete(name))
    running.set(name, keeping)
  }
  return keeping
}
