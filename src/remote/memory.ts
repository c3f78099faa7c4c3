import type { Id } from '../../shared/records/fields'
import { sessionHeader } from '../../shared/wire/wire'
import { session } from '../core/session'
import { connection, request } from './connection'
import { CallFailure } from './failure'
import { followRefusal } from './refused-session'
import { repeated } from './repeated'

const patienceMs = 30_000

/** What the service remembers of a learner. */
export interface Memory {
  /** Those of the requests that it has never carried out. */
  readonly missing: readonly string[]
  /** The mark of the learner's last change. */
  readonly mark: number
  /** Its starts, in their order, each with the learner's mark by then. Earlier versions tell none. */
  readonly starts?: readonly (readonly [id: string, mark: number])[]
}

/**
 * Asks which requests the service remembers. Not a method of the wire format, since an earlier version of
 * the service, which knows nothing of it, would call this app too new. Throws a `CallFailure`.
 */
export const askMemory = (requests: readonly string[]) =>
  ask<Memory>('memory', requests, memory => Array.isArray(memory.missing))

/**
 * Asks which topics and cards the service has added for earlier versions of the app: the names of the requests, and
 * the ids that it has given. Throws a `CallFailure`.
 */
export const askAdded = () =>
  ask<readonly (readonly [request: string, id: Id])[]>('added', [], Array.isArray)

/** Returns nothing if the service is too old for the question. */
const ask = <T>(about: string, body: unknown, isAnswer: (answer: T) => boolean) =>
  repeated(() => askOnce(about, body, isAnswer), { retries: 1, online: false })

async function askOnce<T>(
  about: string,
  body: unknown,
  isAnswer: (answer: T) => boolean,
): Promise<T | undefined> {
  const own = session()
  await connection.settle()
  const response = await request(`tavrin/${about}`, patienceMs, {
    method: 'POST',
    headers: { [sessionHeader]: connection.session },
    body: JSON.stringify(body),
  })
  if (response.status === 404) return undefined
  followRefusal(response.status, own)
  const { ok, status } = response
  if (!ok) throw new CallFailure(status < 500 ? 'refused' : 'network', String(status), status)
  const answer = await response.json().catch(() => undefined)
  if (!answer || !isAnswer(answer)) throw new CallFailure('network', 'Not the service')
  return answer
}
