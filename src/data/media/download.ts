import { anyOf } from '../../../shared/basics/signals'

export interface DownloadOptions {
  /** Gets the downloaded part from 0 to 1, if the server sends the total size. */
  onProgress?(part: number): void
  signal?: AbortSignal
  /** The maximum size in bytes; larger files fail. */
  longest?: number
}

const patienceMs = 30_000

/** Downloads a whole file. Also fails when the server stops sending, or sends an HTML page instead. */
export async function download(
  address: string,
  { onProgress, signal, longest = Number.POSITIVE_INFINITY }: DownloadOptions = {},
) {
  const silence = new AbortController()
  const failure = new Error(`${address} does not answer`)
  let timer = setTimeout(() => silence.abort(failure), patienceMs)
  try {
    const response = await fetch(address, {
      signal: anyOf(signal, silence.signal),
    })
    const type = response.headers.get('content-type') ?? ''
    if (!response.ok || type.includes('text/html')) {
      throw new Error(`${address} answers ${response.status} ${type}`)
    }
    const length = Number(response.headers.get('content-length'))
    const pieces: BlobPart[] = []
    let loaded = 0
    const reader = response.body!.getReader()
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
      clearTimeout(timer)
      timer = setTimeout(() => silence.abort(failure), patienceMs)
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
