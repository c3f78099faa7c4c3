/*
 * Downloads a picture into memory and follows redirects itself, as Node's get doesn't.
 * fetchPicture checks each address anew before get requests it; get yields either the bytes,
 * collected by read, or the next address as a string. Failures reach the caller as a Refused.
 */
import { get as getPlain, type IncomingMessage } from 'node:http'
import { get as getSecure } from 'node:https'
import { useAgent } from 'request-filtering-agent'
import { largestUpload } from '../../shared/basics/uploads'
import { Refused } from '../basics/refused'
import { outsideTimeoutMs } from '../basics/timeouts'
import type { Lookups } from './lookups'

/** A picture may have moved so many times. */
const mostJumps = 3

/**
 * Reads a picture of the web. Addresses come from learners, so none within the service's own network is
 * asked, but for the place where the search itself lies.
 */
export async function fetchPicture(address: string, { pictures }: Lookups): Promise<Buffer> {
  // One signal for all jumps, so the time limit holds for the whole chain.
  const signal = AbortSignal.timeout(outsideTimeoutMs)
  for (let jumps = 0, at = address; ; jumps++) {
    const url = URL.canParse(at) ? new URL(at) : undefined
    if (!url || !/^https?:$/.test(url.protocol)) {
      throw new Refused('impossible', 'This is no address of a picture')
    }
    // Decided again after each jump: a redirect from the search to another origin loses the
    // exception.
    const isSearch = pictures !== undefined && new URL(pictures.address).origin === url.origin
    const found = await get(url, isSearch, signal).catch(error => {
      console.warn(`No picture from ${url.host}: ${error}`)
      throw new Refused('noAnswer', 'The picture can not be read')
    })
    if (typeof found !== 'string') return found
    // With three jumps allowed, a fourth redirect is refused, after four requests.
    if (jumps === mostJumps || !URL.canParse(found, url.href)) {
      throw new Refused('noAnswer', 'The picture has gone')
    }
    // A relative address such as `/b.png` is resolved against the present one.
    at = new URL(found, url).href
  }
}

/** What lies there, or the address to which it has moved. */
function get(
  url: URL,
  allowPrivateIPAddress: boolean,
  signal: AbortSignal,
): Promise<Buffer | string> {
  // Unless allowed, this agent refuses private IP addresses, also when a host name resolves to
  // one.
  const agent = useAgent(url.href, { allowPrivateIPAddress })
  const send = url.protocol === 'https:' ? getSecure : getPlain
  return new Promise((resolve, reject) => {
    const request = send(url, { agent, signal }, response => {
      const { statusCode = 0, headers } = response
      // A redirect without a location goes on to read, which rejects its status.
      if (statusCode >= 300 && statusCode < 400 && headers.location) {
        response.destroy()
        return resolve(headers.location)
      }
      read(response).then(resolve, error => {
        response.destroy()
        reject(error)
      })
    })
    request.on('error', reject)
  })
}

async function read(response: IncomingMessage) {
  if (response.statusCode !== 200) throw new Error(`status ${response.statusCode}`)
  const pieces: Buffer[] = []
  let length = 0
  for await (const piece of response) {
    pieces.push(piece)
    length += piece.length
    // Counted while reading, so an endless answer is stopped soon after the limit.
    if (length > largestUpload) throw new Error('too large')
  }
  return Buffer.concat(pieces)
}
