import type { Bucket } from '../model/basics/uploads'
import { refusals } from '../model/wire/refusals'
import { sessionHeader } from '../model/wire/wire'
import { connection } from './connection'
import { CallFailure } from './failure'

const patienceMs = 120_000

/** Sends a picture or recording to the service. What fails is a `CallFailure`. */
export async function upload(file: Blob, name: string, bucket: Bucket): Promise<void> {
  const form = new FormData()
  // The service reads the form in this order.
  form.append('bucket', bucket)
  form.append('file', file, name)
  await post('upload', form)
}

/** Lets the service keep a picture of the web, and returns its path. */
export const copyPicture = (address: string) =>
  post(`web/uploadmedia?bucket=userdata&&fileUrlGoogle=${encodeURIComponent(address)}`)

async function post(address: string, body?: FormData): Promise<string> {
  await connection.settle()
  const response = await connection
    .fetch(`${connection.base}${address}`, {
      method: 'POST',
      headers: { [sessionHeader]: connection.session },
      body,
      signal: AbortSignal.timeout(patienceMs),
    })
    .catch(error => {
      throw new CallFailure('network', String(error))
    })
  const text = await response.text()
  if (response.ok) return text
  const { status } = response
  const isRefusal = status < 500 || status === refusals.noRoom
  throw new CallFailure(isRefusal ? 'refused' : 'network', text, status)
}
