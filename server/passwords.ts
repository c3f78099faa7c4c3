import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { Queue } from './queue'

/** Node.js has four threads for such work, and reads files with them too. */
const hashing = new Queue(3)
const saltLength = 16
const hashLength = 32

/** Salt and slow hash of what the app sends for a password. */
export async function hashPassword(password: string, salt: Buffer = randomBytes(saltLength)) {
  // The cost of some 50 ms and 32 MB a try.
  const cost = { N: 2 ** 15, maxmem: 2 ** 26 }
  const compute = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)
  const hash = await hashing.run('all', () => compute(password, salt, hashLength, cost))
  return Buffer.concat([salt, hash])
}

export async function isPassword(password: string, stored: Buffer) {
  return timingSafeEqual(await hashPassword(password, stored.subarray(0, saltLength)), stored)
}
