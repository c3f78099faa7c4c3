import type { UploadBucket } from '../../shared/basics/uploads'
import { refusalHeader, sessionHeader } from '../../shared/wire/headers'
import { connection, request } from './connection'
import { CallFailure } from './failure'

const timeoutMs = 120_000
/** In bytes a second. Browsers don't tell how far an upload is, so a slow connection gets the time that it needs. */
const slowestRate = 4 * 1024

/** Uploads a picture or recording. Throws a `CallFailure`. */
export async function upload(file: Blob, name: string, bucket: UploadBucket): Promise<void> {
  const form = new FormData()
  // The service expects the fields in this order.
  form.append('bucket', bucket)
  form.append('file', file, name)
  await post('upload', form, file.size)
}

/** Whether the service has this file. Throws a `CallFailure` if it can't be reached. */
export async function isUploaded(path: string): Promise<boolean> {
  const asked = { method: 'HEAD', cache: 'no-store' } as const
  const { ok, status } = await request(path, timeoutMs, asked)
  if (!ok && status !== 404) throw new CallFailure('network', String(status))
  return ok
}

/** Makes the service copy a picture from the web. Returns the path of the copy. */
export const copyPicture = (address: string) =>
  post(`web/uploadmedia?bucket=userdata&&fileUrlGoogle=${encodeURIComponent(address)}`)

async function post(address: string, body?: FormData, bytes = 0): Promise<string> {
  await connection.beforeRequest()
  const headers = { [sessionHeader]: connection.session }
  const wholeMs = timeoutMs + Math.ceil((bytes / slowestRate) * 1000)
  const response = await request(address, wholeMs, { method: 'POST', headers, body })
  const text = await response.text()
  if (response.ok) return text
  const { status } = response
  // A proxy may refuse what it lets through after its settings have changed.
  if (!response.headers.has(refusalHeader)) throw new CallFailure('network', `${status} ${text}`)
  throw new CallFailure(body ? 'refusedFile' : 'refused', text, status)
}
