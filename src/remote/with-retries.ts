import { session } from '../core/session'
import { connection } from './connection'
import { asCallFailure, CallFailure, noAnswer } from './failure'

/** The status when the service has done nothing, because it is busy or can't reach its database. */
const busyStatus = 503
/** The pauses before a request is repeated that the service was too busy for. */
const busyWaitsMs = [1000, 3000, 6000]
const delay = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/** Repeats a request whose connection broke, or that came when the service was busy. */
export async function withRetries<T>(
  request: () => Promise<T>,
  { retries, online }: { retries: number; online: boolean },
): Promise<T> {
  const own = session()
  const waits = busyWaitsMs.values()
  for (let left = retries; ; ) {
    if (online && !connection.isOnline()) throw new CallFailure('offline')
    try {
      return await request()
    } catch (error) {
      const { code, problem } = asCallFailure(error)
      if (code === busyStatus) {
        const waitMs = waits.next().value
        if (!waitMs) throw error
        // Random, so that not all devices come back at the same moment.
        await delay(waitMs * (0.5 + Math.random()))
      } else if (problem !== 'network' || code === noAnswer || left-- <= 0) throw error
      // It would be sent in the name of whoever has signed in meanwhile.
      if (own !== session()) throw error
    }
  }
}
