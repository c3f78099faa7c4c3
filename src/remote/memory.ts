import { session } from '../core/session'
import { sessionHeader } from '../model/wire/wire'
import { connection, request } from './connection'
import { CallFailure } from './failure'
import { followRefusal } from './refused-session'

const patienceMs = 30_000

/** What the service remembers of a learner. */
export interface Memory {
  /** Those of the requests that it has never carried out. */
  readonly missing: readonly string[]
  /** The mark of the learner's last change. */
  readonly mark: number
}

/**
 * Asks which requests the service remembers. Not a method of the wire format, since an earlier version of
 * the service, which knows nothing of it, would call this app too new. Throws a `CallFailure`.
 */
export async function askMemory(requests: readonly string[]): Promise<Memory | undefined> {
  const own = session()
  await connection.settle()
  const response = await request('tavrin/memory', patienceMs, {
    method: 'POST',
    headers: { [sessionHeader]: connection.session },
    body: JSON.stringify(requests),
  })
  if (response.status === 404) return undefined
  followRefusal(response.status, own)
  if (!response.ok) throw new CallFailure('network', `${response.status}`)
  const memory = await response.json().catch(() => undefined)
  if (!Array.isArray(memory?.missing)) throw new CallFailure('network', 'Not the service')
  return memory
}
