import { ui } from '../../core/ui'
import { mediaFiles } from '../../device/media-files'
import { network } from '../../device/network'
import { mediaAddress } from '../../model/basics/media'
import { type Bucket, largestUpload } from '../../model/basics/uploads'
import { WaitingUpload } from '../../model/records'
import { refusals } from '../../model/wire/refusals'
import { type CallFailure, upload } from '../../remote'
import { text } from '../../texts'
import type { Owner } from '../sync/owner'
import { mediaName } from './files'

/** After these errors an upload may succeed later, or with another account. */
const passing: (number | undefined)[] = [
  refusals.needsAccount,
  refusals.locked,
  refusals.tooManyAttempts,
]

/** Pictures and recordings that a learner adds. They stay on the device until the service has them. */
export class Uploads {
  private readonly running = new Map<string, Promise<void>>()

  constructor(private readonly owner: Owner) {}

  /**
   * Stores a file and returns the path that records use for it. The file is available on this device
   * at once, and for others after the upload.
   */
  async add(file: Blob, bucket: Bucket = 'userdata'): Promise<string> {
    const bytes = new Uint8Array(await file.arrayBuffer())
    const { uploadOf } = await import('../../model/basics/upload-kind')
    const kind = uploadOf(bytes)
    if (!kind || bytes.length > largestUpload) throw new Error('This file can not be uploaded')
    const { path, type } = kind
    const { userId } = this.owner
    const content = `data:${type};base64,${toBase64(bytes)}`
    await this.store.save([WaitingUpload.create({ id: path, userId, bucket, content })])
    if (this.isReachable) this.send(path).catch(console.warn)
    return path
  }

  /** Uploads a file. Resolves when the service has it; a failed upload can be repeated. */
  send(path: string): Promise<void> {
    let sending = this.running.get(path)
    if (!sending) {
      sending = this.exchange(path).finally(() => this.running.delete(path))
      this.running.set(path, sending)
    }
    return sending
  }

  /** Uploads all files that are still waiting. */
  async sendAll(): Promise<void> {
    const ids = await this.store.load('userId = ? AND isRefused IS NOT 1', [this.owner.userId])
    for (const { id } of ids) {
      if (!this.isReachable) return
      await this.send(id!).catch(console.warn)
    }
  }

  private get store() {
    return this.owner.databases.learner.store(WaitingUpload)
  }

  private get isReachable() {
    return this.owner.hasAccount && network.isOnline && !this.owner.signal.aborted
  }

  private async exchange(path: string) {
    const [waiting] = await this.store.load('id = ?', [path])
    if (!waiting) return
    const file = toBlob(waiting.content)
    try {
      await upload(file, path, waiting.bucket as Bucket)
    } catch (error) {
      const { problem, code } = error as CallFailure
      if (problem === 'refused' && !passing.includes(code)) {
        await this.store.save([{ ...waiting, isRefused: 1 }])
        ui.toast(text('uploadRefused'))
      }
      throw error
    }
    // Keeps a copy, so that this device needn't download the file again.
    const name = mediaName(mediaAddress(path))
    if (mediaFiles.areHere) await mediaFiles.save(name, file).catch(console.warn)
    await this.store.remove('id = ?', [path])
  }
}

function toBase64(bytes: Uint8Array) {
  let letters = ''
  const pieceLength = 0x8000
  for (let start = 0; start < bytes.length; start += pieceLength) {
    letters += String.fromCharCode(...bytes.subarray(start, start + pieceLength))
  }
  return btoa(letters)
}

function toBlob(address: string) {
  const [, type, content] = /^data:([^;]+);base64,(.*)$/s.exec(address)!
  return new Blob([Uint8Array.from(atob(content!), letter => letter.charCodeAt(0))], { type })
}
