// What `AbortSignal.any` and `AbortSignal.abort` do, for browsers that lack them.

/** A signal that is aborted together with the first of these. */
export function anyOf(...signals: readonly (AbortSignal | undefined)[]): AbortSignal {
  const own = new AbortController()
  for (const signal of signals) {
    const follow = () => own.abort(signal?.reason)
    if (signal?.aborted) follow()
    else signal?.addEventListener('abort', follow, { signal: own.signal })
  }
  return own.signal
}

const past = new AbortController()
past.abort()
export const aborted = past.signal
