import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'

const saltLength = 16
const hashLength = 32

/** Salt and slow hash of what the app sends for a password. */
export async function hashPassword(password: string, salt: Buffer = randomBytes(saltLength)) {
  const hash = await new Promise<Buffer>((resolve, reject) => {
    // The cost of some 50 ms and 32 MB a try.
    const cost = { N: 2 ** 15, maxmem: 2 ** 26 }
    scrypt(password, salt, hashLength, cost, (error, key) => (error ? reject(error) : resolve(key)))
  })
  return Buffer.concat([salt, hash])
}

export async function isPassword(password: string, stored: Buffer) {
  return timingSafeEqual(await hashPassword(password, stored.subarray(0, saltLength)), stored)
}
