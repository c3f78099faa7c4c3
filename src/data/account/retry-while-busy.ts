import { session } from '../../core/session'
import type { CallFailure } from '../../remote'

/** Passwords take the service some time, and on the first morning of a school, hundreds register at once. */
const timeoutMs = 2 * 60_000
const pauseMs = 2000

/** The service is too busy, or a proxy before it finds no process that answers in time. */
const busy: readonly (number | undefined)[] = [502, 503, 504]

/** Repeats a call for as long as the service is too busy for it. It must be one that may arrive twice. */
export async function retryWhileBusy<T>(send: () => Promise<T>): Promise<T> {
  const own = session()
  const end = Date.now() + timeoutMs
  for (;;) {
    try {
      return await send()
    } catch (error) {
      const isBusy = busy.includes((error as CallFailure).code)
      if (!isBusy || Date.now() > end || own !== session()) throw error
      await new Promise(resolve => setTimeout(resolve, pauseMs * (0.5 + Math.random())))
    }
  }
}
