import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { Caller } from './caller'
import { maxWaitMs, Queue } from './queue'

/** Node.js has four threads for such work, and reads files with them too. */
const concurrency = 3
const queue = new Queue(concurrency, maxWaitMs)
const saltLength = 16
const hashLength = 32

/**
 * Runs something that hashes passwords, which is slow. Fails before it begins if that would take too long, so
 * count attempts within it: the app then tries again, and that isn't the learner's mistake.
 */
export async function withPasswords<T>(
  { connection, group }: Caller,
  work: (passwords: Passwords) => Promise<T>,
): Promise<T> {
  const release = await queue.acquire('hashing', { caller: group, connection })
  return work({ hash, matches }).finally(release)
}

interface Passwords {
  /** Returns the salt and the slow hash of what the app sends for a password. */
  hash(password: string): Promise<Buffer>
  matches(password: string, stored: Buffer): Promise<boolean>
}

/** Also for whoever runs the service, who waits for nobody. */
export async function hash(password: string, salt: Buffer = randomBytes(saltLength)) {
  // The cost of some 50 ms and 32 MB a try.
  const cost = { N: 2 ** 15, maxmem: 2 ** 26 }
  const compute = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)
  return Buffer.concat([salt, await compute(password, salt, hashLength, cost)])
}

const matches = async (password: string, stored: Buffer) =>
  timingSafeEqual(await hash(password, stored.subarray(0, saltLength)), stored)
