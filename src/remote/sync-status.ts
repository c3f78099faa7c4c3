import { sessionHeader } from '../../shared/wire/headers'
import { session } from '../core/session'
import { connection, request } from './connection'
import { CallFailure } from './failure'
import { followRefusal } from './refused-session'
import { withRetries } from './with-retries'

const timeoutMs = 30_000

/** What the service has of a learner, from which a device sees whether it was restored from a backup. */
export interface SyncStatus {
  /** Those of the requests that it has never carried out. */
  readonly missing: readonly string[]
  /** The mark of the learner's last change. */
  readonly mark: number
  /** The time there. */
  readonly now: number
  /** Its starts, in their order, each with the learner's mark by then. */
  readonly starts: readonly (readonly [id: string, mark: number])[]
}

/**
 * Also asks which of these requests the service lacks. This is no method of the wire format, whose answers are records.
 * Throws a `CallFailure`.
 */
export const askSyncStatus = (requests: readonly string[]) =>
  withRetries(() => askOnce(requests), { retries: 1, online: false })

async function askOnce(requests: readonly string[]): Promise<SyncStatus> {
  const own = session()
  await connection.beforeRequest()
  const response = await request('tavrin/memory', timeoutMs, {
    method: 'POST',
    headers: { [sessionHeader]: connection.session },
    body: JSON.stringify(requests),
  })
  const { ok, status } = response
  followRefusal(status, own)
  if (!ok) throw new CallFailure(status < 500 ? 'refused' : 'network', String(status), status)
  const answer = await response.json().catch(() => undefined)
  if (!Array.isArray(answer?.missing)) throw new CallFailure('network', 'Not the service')
  return answer
}
