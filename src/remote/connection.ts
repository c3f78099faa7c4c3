import { AppConstants } from '../../shared/basics/constants'
import {
  fieldsHeader,
  markHeader,
  requestHeader,
  sessionHeader,
  startHeader,
} from '../../shared/wire/headers'
import { maxLength } from '../../shared/wire/limits'
import { CallFailure, noAnswer } from './failure'

export const connection = {
  /** The address of the service, with a slash at the end. */
  base: AppConstants.serviceBaseUrl,
  /** The secret that identifies this device to the service. */
  session: '',
  isOnline: () => true,
  /** Updates the app, when its version is too old for the service. */
  update: async () => {},
  /** Runs before each request, for instance to report log-outs that happened offline. */
  beforeRequest: async () => {},
  fetch: (address: string, request: RequestInit) => fetch(address, request),
}

/** Configures the connection. Tests use this to replace the service. */
export function connect(changes: Partial<typeof connection>) {
  Object.assign(connection, changes)
}

/** Requests something other than a method of the wire format. Throws a `CallFailure` if there is no response. */
export async function request(path: string, timeoutMs: number, options: RequestInit) {
  try {
    const signal = AbortSignal.timeout(timeoutMs)
    return await connection.fetch(`${connection.base}${path}`, { ...options, signal })
  } catch (error) {
    throw new CallFailure('network', String(error))
  }
}

const checkMs = 3000

/**
 * Whether the service can really be reached. A device can be "online" without internet access, and
 * login pages of public networks answer in place of the service.
 */
export async function isServiceThere() {
  try {
    const asked = { cache: 'no-store', signal: AbortSignal.timeout(checkMs) } as const
    return (await connection.fetch(`${connection.base}tavrin/alive`, asked)).status === 204
  } catch {
    return false
  }
}

const timeoutMs = 30_000
/** After such a silence, a learner who waits is told if the service can't be reached at all. */
const silenceMs = 5000
/** The minimum speed, as the number of characters that must be sent within `timeoutMs`. */
const charactersPerTimeout = 256 * 1024

/** A written request, which can be sent again unchanged. */
export interface WrittenRequest {
  text: string
  /** The additional fields of records that this app knows. */
  known: string
  /** The request id, so that the service carries out a repeated request only once. */
  request: string
  mark?: number
  /** The session to end, for a log-out. */
  session?: string
  /** Whether nobody waits for the response, which may then take longer on a bad connection. */
  hasLongTimeout?: boolean
}

/** Aborts a request when nothing arrives any more, which browsers don't notice. */
class IdleTimeout {
  private readonly ending = new AbortController()
  readonly signal = this.ending.signal
  private timers: ReturnType<typeof setTimeout>[] = []

  constructor(private readonly hasLongTimeout = false) {}

  /** Call this whenever something has arrived. A long request takes some time by itself. */
  restart(sendingMs = 0) {
    this.stop()
    const giveUp = () => this.ending.abort(new CallFailure('network', 'No answer', noAnswer))
    const timers = [setTimeout(giveUp, sendingMs + timeoutMs)]
    const look = async () => (await isServiceThere()) || this.timers !== timers || giveUp()
    if (!this.hasLongTimeout) timers.push(setTimeout(look, sendingMs + silenceMs))
    this.timers = timers
  }

  end() {
    this.stop()
    this.ending.abort()
  }

  private stop() {
    for (const timer of this.timers) clearTimeout(timer)
    this.timers = []
  }
}

export async function post({
  text,
  known,
  request,
  mark,
  session,
  hasLongTimeout,
}: WrittenRequest) {
  if (!session) await connection.beforeRequest()
  const timeout = new IdleTimeout(hasLongTimeout)
  // Browsers don't report the progress of uploads, so the timeout depends on the length.
  timeout.restart(timeoutMs * Math.floor(text.length / charactersPerTimeout))
  try {
    const response = await connection.fetch(`${connection.base}tavrin/dataservice`, {
      method: 'POST',
      headers: {
        'Content-Type': 'text/x-gwt-rpc; charset=utf-8',
        'X-GWT-Permutation': 'A37001DFFD3094284474BE2D5FBDE7F9',
        'X-GWT-Module-Base': connection.base,
        [sessionHeader]: session ?? connection.session,
        [requestHeader]: request,
        ...(known && { [fieldsHeader]: known }),
        ...(mark !== undefined && { [markHeader]: String(mark) }),
      },
      body: text,
      signal: timeout.signal,
    })
    if (response.status !== 200) {
      const { status, statusText } = response
      // A proxy's refusal would look like one by the service, which sends its own within a response.
      const code = status < 500 ? undefined : status
      throw new CallFailure('network', `${status} ${statusText}`, code)
    }
    const answer = await read(response, () => timeout.restart())
    const newMark = response.headers.get(markHeader)
    const start = response.headers.get(startHeader) ?? undefined
    return { text: answer, mark: newMark ? Number(newMark) : undefined, start }
  } catch (error) {
    // Some browsers don't tell why a request was ended.
    throw timeout.signal.aborted ? timeout.signal.reason : error
  } finally {
    timeout.end()
  }
}

/** Reads the response. The timeout starts again with each chunk; responses that are too long are rejected. */
async function read(response: Response, onPiece: () => void) {
  const reader = response.body?.getReader()
  const decoder = new TextDecoder()
  let text = ''
  while (reader) {
    onPiece()
    const { done, value } = await reader.read()
    text += decoder.decode(value, { stream: !done })
    if (text.length > maxLength) throw new CallFailure('damaged', 'The answer is too long')
    if (done) break
  }
  if (!text) throw new CallFailure('network', 'No response payload')
  return text
}
