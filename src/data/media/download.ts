export interface DownloadOptions {
  /** Hears how much is here, from 0 to 1, where the sender says how much there is. */
  onProgress?(part: number): void
  signal?: AbortSignal
  /** In bytes; a larger file is no use here. */
  longest?: number
}

const patienceMs = 30_000

/** A whole file, or a failure: also when the sender falls silent, or answers with a page in its place. */
export async function download(
  address: string,
  { onProgress, signal, longest = Number.POSITIVE_INFINITY }: DownloadOptions = {},
) {
  const silence = new AbortController()
  const failure = new Error(`${address} does not answer`)
  let timer = setTimeout(() => silence.abort(failure), patienceMs)
  try {
    const response = await fetch(address, {
      signal: signal ? AbortSignal.any([signal, silence.signal]) : silence.signal,
    })
    const type = response.headers.get('content-type') ?? ''
    if (!response.ok || type.includes('text/html')) {
      throw new Error(`${address} answers ${response.status} ${type}`)
    }
    const length = Number(response.headers.get('content-length'))
    const pieces: Uint8Array<ArrayBuffer>[] = []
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
