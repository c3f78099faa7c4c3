import { Unavailable } from './refused'

/** Proxies give up after some time, and may take a process that is slow for one that has gone. */
const requestTimeoutMs = 10_000
/** For the services of others. It is shorter, so that the app still hears that they don't answer. */
export const outsideTimeoutMs = 8000

/** Fails once a request has taken too long. Its connection then closes, which removes it from all queues. */
export async function withTimeout<T>(work: () => Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Unavailable('The request has timed out')), requestTimeoutMs)
  })
  return Promise.race([work(), late]).finally(() => clearTimeout(timer))
}
