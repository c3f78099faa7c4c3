import { AppConstants } from '../model/edition'
import { markHeader, maxLength, requestHeader, sessionHeader } from '../model/wire/wire'
import { CallFailure } from './failure'

export const connection = {
  /** Where the service lies; ends with a slash. */
  base: AppConstants.serviceBaseUrl,
  /** The long random text by which the service knows this device. */
  session: '',
  isOnline: () => true,
  /** Gets a version of the app that the service understands. */
  update: async () => {},
  /** What the service has to hear before anything else. */
  settle: async () => {},
  fetch: (address: string, request: RequestInit) => fetch(address, request),
}

/** Tells how to reach the service; tests hand in a service of their own. */
export function connect(changes: Partial<typeof connection>) {
  Object.assign(connection, changes)
}

const checkMs = 3000

/**
 * Whether the service really answers. A device also says "online" in a network that leads nowhere, and
 * there the page for a login may answer in the service's place.
 */
export async function isServiceThere() {
  try {
    const asked = { cache: 'no-store', signal: AbortSignal.timeout(checkMs) } as const
    return (await connection.fetch(`${connection.base}tavrin/alive`, asked)).status === 204
  } catch {
    return false
  }
}

const patienceMs = 30_000
/** Slower than this no connection is worth waiting for. */
const lettersPerPatience = 256 * 1024

export interface Letter {
  text: string
  /** Names the request, so that the service carries out a repeated one only once. */
  request: string
  mark?: number
  /** A session that this device has left, so that the service ends it. */
  session?: string
}

export async function post({ text, request, mark, session }: Letter) {
  if (!session) await connection.settle()
  const ending = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = (ms: number) => {
    clearTimeout(timer)
    timer = setTimeout(() => ending.abort(new CallFailure('network', 'No answer in time')), ms)
  }
  // A page isn't told how far an upload got, so each further piece has a time of its own.
  wait(patienceMs * (1 + Math.floor(text.length / lettersPerPatience)))
  try {
    const response = await connection.fetch(`${connection.base}tavrin/dataservice`, {
      method: 'POST',
      headers: {
        'Content-Type': 'text/x-gwt-rpc; charset=utf-8',
        'X-GWT-Permutation': 'A37001DFFD3094284474BE2D5FBDE7F9',
        'X-GWT-Module-Base': connection.base,
        [sessionHeader]: session ?? connection.session,
        [requestHeader]: request,
        ...(mark !== undefined && { [markHeader]: String(mark) }),
      },
      body: text,
      signal: ending.signal,
    })
    if (response.status !== 200) {
      throw new CallFailure('network', `${response.status} ${response.statusText}`)
    }
    const answer = await read(response, () => wait(patienceMs))
    const newMark = response.headers.get(markHeader)
    return { text: answer, mark: newMark ? Number(newMark) : undefined }
  } finally {
    clearTimeout(timer)
    ending.abort()
  }
}

/** The text of a reply, as long as pieces keep coming and it doesn't grow beyond all measure. */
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
