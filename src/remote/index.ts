import { ui } from '../core/ui'
import {
  type ArgumentsOf,
  type Calls,
  type MethodName,
  methods,
  type Policy,
  type ResultOf,
} from '../model/methods'
import { withoutSecrets } from '../model/users'
import { newUuid } from '../model/uuid'
import { readReply, writeRequest } from '../model/wire'
import { text } from '../texts'
import { connection, type Letter, post } from './connection'
import { asCallFailure, CallFailure } from './failure'

export { connect } from './connection'
export { CallFailure, type CallProblem } from './failure'

export interface Answer<T> {
  readonly result: T
  /** The service's own time up to which the result is complete, where it says so. */
  readonly mark?: number
}

/** What differs from the method's row, and what only some calls tell. */
export interface SendOptions extends Partial<Policy> {
  /** The id of this request, for one that may have been sent before. */
  request?: string
  /** The newest mark that this device knows of the rows it sends. */
  mark?: number
  /** One that this device has left, to end it. */
  session?: string
}

/** `await call.getTopicByIds(ids)`: every method of the service; a failure is a `CallFailure`. */
export const call = Object.fromEntries(
  Object.keys(methods).map(name => [
    name,
    async (...args: unknown[]) => (await send(name as MethodName, args as never)).result,
  ]),
) as unknown as Calls

/** A call that wants more than its result, or another policy than its method has. */
export async function send<K extends MethodName>(
  name: K,
  args: ArgumentsOf<K>,
  { request = newUuid(), mark, session, ...policy }: SendOptions = {},
): Promise<Answer<ResultOf<K>>> {
  const { retries, loading, online }: Policy = { ...methods[name], ...policy }
  const hideLoading = loading ? ui.loading() : undefined
  try {
    // Written once: a repeated request is the same to the letter.
    const letter = {
      text: writeRequest(connection.base, name, args, userAgent),
      request,
      mark,
      session,
    }
    for (let left = retries; ; left--) {
      if (online && !connection.isOnline()) throw new CallFailure('offline')
      try {
        return await exchange(name, letter)
      } catch (error) {
        if (left <= 0 || asCallFailure(error).problem !== 'network') throw error
      }
    }
  } catch (error) {
    const failure = asCallFailure(error)
    tell(failure)
    throw failure
  } finally {
    hideLoading?.()
  }
}

const userAgent = globalThis.navigator?.userAgent ?? ''

async function exchange<K extends MethodName>(name: K, letter: Letter) {
  const { text, mark } = await post(letter)
  const reply = readReply(name, text)
  if ('exception' in reply) {
    const { code, message } = reply.exception
    throw new CallFailure('refused', message, code)
  }
  return { result: withoutSecrets(reply.result), mark }
}

let asksForUpdate = false

/** Says what only this folder can explain; the caller learns of every failure too. */
function tell({ problem, message }: CallFailure) {
  if (problem === 'offline') ui.toast(text('offlineMode'))
  if (problem === 'serialization') ui.toast(text('serializationFailed', message))
  if (problem === 'incompatible') askForUpdate()
}

/** One dialog is enough, however many calls find out at the same time. */
async function askForUpdate() {
  if (asksForUpdate) return
  asksForUpdate = true
  try {
    await ui.ask({
      title: text('noticeTitle'),
      text: text('updateRequired'),
      buttons: [text('updateApp'), text('exit')],
    })
  } finally {
    asksForUpdate = false
  }
}
