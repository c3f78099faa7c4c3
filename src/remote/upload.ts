import { refusals } from '../model/refusals'
import type { Bucket } from '../model/uploads'
import { sessionHeader } from '../model/wire'
import { connection } from './connection'
import { CallFailure } from './failure'

const patienceMs = 120_000

/** Sends a picture or recording to the service. What fails is a `CallFailure`. */
export async function upload(file: Blob, name: string, bucket: Bucket): Promise<void> {
  await connection.settle()
  const form = new FormData()
  // The service reads the form in this order.
  form.append('bucket', bucket)
  form.append('file', file, name)
  const response = await connection
    .fetch(`${connection.base}upload`, {
      method: 'POST',
      headers: { [sessionHeader]: connection.session },
      body: form,
      signal: AbortSignal.timeout(patienceMs),
    })
    .catch(error => {
      throw new CallFailure('network', String(error))
    })
  if (response.ok) return
  const { status } = response
  const isRefusal = status < 500 || status === refusals.noRoom
  throw new CallFailure(isRefusal ? 'refused' : 'network', await response.text(), status)
}
