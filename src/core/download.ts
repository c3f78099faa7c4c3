import { anyOf } from '../../shared/basics/signals'

export interface DownloadOptions {
  /** Gets the downloaded part from 0 to 1, if the server sends the total size. */
  onProgress?(part: number): void
  signal?: AbortSignal
  /** The maximum size in bytes; larger files fail. */
  longest?: number
  /** How long nothing may arrive until the download fails. */
  timeoutMs?: number
  priority?: RequestInit['priority']
  cache?: RequestCache
}

/** When something arrived last. Browsers load only a few files at a time, so one may have to wait for others. */
let heardAt = 0

/**
 * Downloads a whole file. Also fails when nothing arrives any more, which browsers don't notice, or when an HTML page
 * comes instead.
 */
export async function download(
  address: string,
  {
    onProgress,
    signal,
    longest = Number.POSITIVE_INFINITY,
    timeoutMs = 10_000,
    ...how
  }: DownloadOptions = {},
) {
  const silence = new AbortController()
  const startedAt = performance.now()
  let timer = setTimeout(listen, timeoutMs)
  function listen() {
    const leftMs = Math.max(startedAt, heardAt) + timeoutMs - performance.now()
    if (leftMs > 0) timer = setTimeout(listen, leftMs)
    else silence.abort(new Error(`${address} does not answer`))
  }
  try {
    const response = await fetch(address, { ...how, signal: anyOf(signal, silence.signal) })
    const type = response.headers.get('content-type') ?? ''
    if (!response.ok || type.includes('text/html')) {
      throw new Error(`${address} answers ${response.status} ${type}`)
    }
    const length = Number(response.headers.get('content-length'))
    const pieces: BlobPart[] = []
    let loaded = 0
    const reader = response.body!.getReader()
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
      heardAt = performance.now()
      pieces.push(piece.value)
      loaded += piece.value.length
      if (loaded > longest) {
        await reader.cancel()
        throw new Error(`${address} is too large`)
      }
      if (length) onProgress?.(Math.min(loaded / length, 1))
    }
    return new Blob(pieces, { type })
  } finally {
    clearTimeout(timer)
  }
}
