import { newUuid } from '../../shared/basics/uuid'
import { withoutSecrets } from '../../shared/people/users'
import { text } from '../../shared/texts'
import type { ArgumentsOf, MethodName, Policy, ResultOf } from '../../shared/wire/methods'
import { refusals } from '../../shared/wire/refusals'
import { session as currentSession, type Session } from '../core/session'
import { ui } from '../core/ui'
import { connection, post, type WrittenRequest } from './connection'
import { asCallFailure, CallFailure } from './failure'
import { followRefusal } from './refused-session'
import { withRetries } from './with-retries'

export { connect, isServiceThere } from './connection'
export { CallFailure, type CallProblem, isRefusedForGood } from './failure'
export { copyPicture, isUploaded, upload } from './upload'

export interface Reply<T> {
  readonly result: T
  /** The service's time up to which the result is complete, if the response has one. */
  readonly mark?: number
  /** The latest start of the service by then. */
  readonly start?: string
}

type Format = typeof import('./format')

let format: Format | undefined

/**
 * Loads the format of messages. The first question needs no service, so it comes after that, and a call that is made
 * earlier waits for it.
 */
export async function loadFormat(): Promise<Format> {
  format ??= await import('./format')
  return format
}

/** Options that only some requests need. */
export interface RequestOptions {
  /**
   * The request id. If the service has already carried out a request with this id, it only repeats the
   * response.
   */
  readonly request?: string
  /** The latest known mark of the rows that are being sent. */
  readonly mark?: number
  /** The session to end, for a log-out. */
  readonly session?: string
  /** Whether nobody waits for the response, which may then take longer on a bad connection. */
  readonly hasLongTimeout?: boolean
}

/**
 * Calls a method of the service while the learner waits: `await call('getTopicByIds', { ids })`. The
 * loading dialog and retries are configured in `methods`, unless given in `options`. Throws a
 * `CallFailure`.
 */
export async function call<K extends MethodName>(
  name: K,
  args: ArgumentsOf<K>,
  options: RequestOptions & Partial<Policy> = {},
): Promise<ResultOf<K>> {
  return (await callForReply(name, args, options)).result
}

/** The same with the mark, for changes that the service makes to the learner's own data. */
export async function callForReply<K extends MethodName>(
  name: K,
  args: ArgumentsOf<K>,
  options: RequestOptions & Partial<Policy> = {},
): Promise<Reply<ResultOf<K>>> {
  const { methods } = format ?? (await waitForFormat())
  return send(name, args, { ...methods[name], ...options })
}

/** The call would be sent in the name of whoever has signed in meanwhile. */
async function formatFor(own: Session) {
  const loaded = await loadFormat()
  if (own !== currentSession()) throw new CallFailure('network', 'The session has ended')
  return loaded
}

/** Blocks the page, since only the format tells which methods do so. */
async function waitForFormat() {
  const own = currentSession()
  const hideLoading = ui.loading()
  try {
    return await withRetries(() => formatFor(own), { retries: 1, online: true })
  } catch (error) {
    const failure = asCallFailure(error)
    tell(failure)
    throw failure
  } finally {
    // The call itself may keep the page blocked.
    setTimeout(hideLoading)
  }
}

/** Calls a method in the background, without a loading dialog. The caller repeats failed calls later. */
export const ask = <K extends MethodName>(
  name: K,
  args: ArgumentsOf<K>,
  asking?: RequestOptions,
): Promise<Reply<ResultOf<K>>> =>
  send(name, args, { ...asking, retries: 1, loading: false, online: false })

async function send<K extends MethodName>(
  name: K,
  args: ArgumentsOf<K>,
  {
    request = newUuid(),
    mark,
    session,
    hasLongTimeout,
    retries,
    loading,
    online,
  }: RequestOptions & Policy,
): Promise<Reply<ResultOf<K>>> {
  const hideLoading = loading ? ui.loading() : undefined
  const own = currentSession()
  // Created once, so that a retry sends exactly the same request.
  let written: WrittenRequest | undefined
  try {
    return await withRetries(
      async () => {
        const { knownFields, readReply, writeRequest } =
          format ?? (await (session ? loadFormat() : formatFor(own)))
        if (!written) {
          const text = writeRequest(connection.base, name, args, userAgent)
          written = { text, known: knownFields, request, mark, session, hasLongTimeout }
        }
        const { text, ...marks } = await post(written)
        const reply = readReply(name, text)
        if ('exception' in reply) {
          const { code, message } = reply.exception
          throw new CallFailure('refused', message, code)
        }
        return { result: withoutSecrets(reply.result), ...marks }
      },
      { retries, online },
    )
  } catch (error) {
    const failure = asCallFailure(error)
    tell(failure)
    followRefusal(failure.code, own, loading || online)
    throw failure
  } finally {
    hideLoading?.()
  }
}

const userAgent = globalThis.navigator?.userAgent ?? ''

let asksForUpdate = false
/** Waiting changes are sent repeatedly, but this message is shown only once. */
let hasToldOfRoom = false

/** Shows messages for failures that are the same for all callers. The error is also thrown to the caller. */
function tell({ code, problem, message }: CallFailure) {
  if (problem === 'offline') ui.toast(text('offlineMode'))
  if (problem === 'serialization') ui.toast(text('serializationFailed', message))
  if (problem === 'incompatible') askForUpdate()
  if (code === refusals.noRoom && !hasToldOfRoom) {
    hasToldOfRoom = true
    ui.toast(text('accountFull'))
  }
}

/** Shows only one dialog, even if several calls fail at the same time. */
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
