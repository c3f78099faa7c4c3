import { toBase64 } from '../../../shared/basics/base64'
import { mediaAddress } from '../../../shared/basics/media'
import { largestUpload, type UploadBucket } from '../../../shared/basics/uploads'
import { Sent, Waiting, WaitingUpload } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { refusals } from '../../../shared/wire/refusals'
import { ui } from '../../core/ui'
import { mediaFiles } from '../../device/media-files'
import { network } from '../../device/network'
import { type CallFailure, isRefusedForGood, isUploaded, upload } from '../../remote'
import type { Owner } from '../sync/owner'
import { waitingAgain } from '../sync/recovery'
import { mediaName, waitingUploadId } from './files'

/** Pictures and recordings that a learner adds. They stay on the device until the service has them. */
export class Uploads {
  private readonly running = new Map<string, Promise<void>>()
  /** The files go on waiting, but the learner reads only once that there is no room. */
  private hasToldOfRoom = false

  constructor(private readonly owner: Owner) {}

  /**
   * Stores a file and returns the path that records use for it. The file is available on this device
   * at once, and for others after the upload.
   */
  async add(file: Blob, bucket: UploadBucket = 'userdata'): Promise<string> {
    const bytes = new Uint8Array(await file.arrayBuffer())
    const kind = await kindOf(bytes)
    if (!kind || bytes.length > largestUpload) throw new Error('This file can not be uploaded')
    const { path } = kind
    await this.wait(path, bucket, bytes)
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
    await this.findLost()
    const ids = await this.store.load('userId = ? AND isRefused IS NOT 1', [this.owner.userId])
    for (const { id } of ids) {
      if (!this.isReachable) return
      try {
        await this.send(id!.split(' ', 1)[0]!)
      } catch (error) {
        console.warn(error)
        // The others would be carried there for nothing.
        if (isFull(error)) return
      }
    }
  }

  private async wait(path: string, bucket: string, bytes: Uint8Array<ArrayBuffer>) {
    const type = (await kindOf(bytes))?.type
    const content = `data:${type};base64,${toBase64(bytes)}`
    const { userId } = this.owner
    await this.store.save([WaitingUpload.create({ id: this.idOf(path), userId, bucket, content })])
  }

  private idOf(path: string) {
    return waitingUploadId(path, this.owner.userId)
  }

  private get store() {
    return this.owner.databases.learner.store(WaitingUpload)
  }

  private get isReachable() {
    return this.owner.hasAccount && network.isOnline && !this.owner.signal.aborted
  }

  private async exchange(path: string) {
    const id = this.idOf(path)
    const [waiting] = await this.store.load('id = ?', [id])
    if (!waiting) return
    const file = toBlob(waiting.content)
    try {
      await upload(file, path, waiting.bucket as UploadBucket)
    } catch (error) {
      const isForGood = isRefusedForGood(error)
      if (isForGood) await this.store.save([{ ...waiting, isRefused: 1 }])
      if (isForGood || (isFull(error) && !this.hasToldOfRoom)) ui.toast(text('uploadRefused'))
      this.hasToldOfRoom ||= isFull(error)
      throw error
    }
    // Keeps a copy, so that this device needn't download the file again.
    const name = mediaName(mediaAddress(path))
    if (mediaFiles.areHere) await mediaFiles.save(name, file).catch(console.warn)
    const { bucket, userId } = waiting
    const row = { id: `upload ${id}`, kind: 'upload', recordId: path, userId, content: bucket }
    const { learner } = this.owner.databases
    await learner.write(
      this.store.removing('id = ?', [id]),
      learner.store(Sent).saving([Sent.create({ ...row, sentAt: Date.now() })]),
    )
  }

  /** Lets the files wait that were sent, since the service may have lost some. Call while holding `owner.mutex`. */
  async sendAgain(): Promise<void> {
    const { databases, userId } = this.owner
    const { learner } = databases
    const sent = await learner.store(Sent).load("userId = ? AND kind = 'upload'", [userId])
    await learner.store(Waiting).save(sent.map(waitingAgain))
  }

  /** Uploads the lost files again of which this device has a copy. */
  private async findLost() {
    const { databases, userId } = this.owner
    const waiting = databases.learner.store(Waiting)
    for (const row of await waiting.load("userId = ? AND kind = 'upload'", [userId])) {
      const { content: bucket, recordId: path } = row
      const file = (await isUploaded(path))
        ? undefined
        : await mediaFiles.read(mediaName(mediaAddress(path)))
      if (file) await this.wait(path, bucket, new Uint8Array(await file.arrayBuffer()))
      await waiting.remove('id = ?', [row.id])
    }
  }
}

const isFull = (error: unknown) => (error as Partial<CallFailure>).code === refusals.noRoom

const kindOf = async (bytes: Uint8Array) =>
  (await import('../../../shared/basics/upload-kind')).uploadOf(bytes)

function toBlob(address: string) {
  const [, type, content] = /^data:([^;]+);base64,(.*)$/s.exec(address)!
  return new Blob([Uint8Array.from(atob(content!), letter => letter.charCodeAt(0))], { type })
}
