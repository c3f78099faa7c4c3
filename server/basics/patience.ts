import { Unavailable } from './refused'

/**
 * No request waits longer for its answer. Proxies give up after some time, and may take a process that is slow for one
 * that has gone.
 */
const longestMs = 10_000
/** For the services of others, so that their silence can still be told. */
export const othersMs = 8000

/**
 * Fails once work has taken too long. The connection closes after that answer, by which whatever still waits for its turn
 * is given up.
 */
export async function inTime<T>(work: () => Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Unavailable('An answer has taken too long')), longestMs)
  })
  return Promise.race([work(), late]).finally(() => clearTimeout(timer))
}
