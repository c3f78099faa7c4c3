import { panels } from '../core/panels'
import { session as currentSession, isLoggedIn } from '../core/session'
import { ui } from '../core/ui'
import { newUuid } from '../model/basics/uuid'
import { withoutSecrets } from '../model/people/users'
import {
  type ArgumentsOf,
  type MethodName,
  methods,
  type Policy,
  type ResultOf,
} from '../model/wire/methods'
import { refusals } from '../model/wire/refusals'
import { readReply, writeRequest } from '../model/wire/wire'
import { text } from '../texts'
import { connection, type Letter, post } from './connection'
import { asCallFailure, CallFailure } from './failure'

export { connect, isServiceThere } from './connection'
export { CallFailure, type CallProblem } from './failure'
export { copyPicture, upload } from './upload'

export interface Reply<T> {
  readonly result: T
  /** The service's own time up to which the result is complete, where it says so. */
  readonly mark?: number
}

/** What only some requests tell. */
export interface Asking {
  /** The id of this request: one that was sent with it before only gets its answer again. */
  readonly request?: string
  /** The newest mark that is known here of the rows which are sent. */
  readonly mark?: number
  /** A session that this device has left, so that the service ends it. */
  readonly session?: string
}

/**
 * Calls a method of the service that the learner waits for, as the method's row says unless the
 * caller does: `await call('getTopicByIds', { ids })`. A failure is a `CallFailure`.
 */
export async function call<K extends MethodName>(
  name: K,
  args: ArgumentsOf<K>,
  options: Asking & Partial<Policy> = {},
): Promise<ResultOf<K>> {
  return (await send(name, args, { ...methods[name], ...options })).result
}

/** Calls it in the background: nobody sees that, and what fails is tried again later. */
export const ask = <K extends MethodName>(
  name: K,
  args: ArgumentsOf<K>,
  asking?: Asking,
): Promise<Reply<ResultOf<K>>> =>
  send(name, args, { ...asking, retries: 1, loading: false, online: false })

async function send<K extends MethodName>(
  name: K,
  args: ArgumentsOf<K>,
  { request = newUuid(), mark, session, retries, loading, online }: Asking & Policy,
): Promise<Reply<ResultOf<K>>> {
  const hideLoading = loading ? ui.loading() : undefined
  const own = currentSession()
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
    // Somebody may have logged in meanwhile.
    if (failure.code === refusals.needsAccount && own === currentSession() && isLoggedIn()) {
      own.isRefused = true
      panels.signInAgain?.(loading || online)
    }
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
/** What waits is sent again and again, so saying it once is enough. */
let hasToldOfRoom = false

/** Says what only this folder can explain; the caller learns of every failure too. */
function tell({ code, problem, message }: CallFailure) {
  if (problem === 'offline') ui.toast(text('offlineMode'))
  if (problem === 'serialization') ui.toast(text('serializationFailed', message))
  if (problem === 'incompatible') askForUpdate()
  if (code === refusals.noRoom && !hasToldOfRoom) {
    hasToldOfRoom = true
    ui.toast(text('accountFull'))
  }
}

/** One dialog is enough, however many calls find out at the same time. */
async function askForUpdate() {
  if (asksForUpdate) return
  asksForUpdate = true
  try {
    const answer = await ui.ask({
      title: text('noticeTitle'),
      text: text('updateRequired'),
      buttons: [text('updateApp'), text('exit')],
    })
    if (answer !== 0) return
    const hideLoading = ui.loading()
    await connection.update().finally(hideLoading)
  } finally {
    asksForUpdate = false
  }
}
