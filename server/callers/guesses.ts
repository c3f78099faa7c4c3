import type { Store } from '../store/store'
import type { Account, Caller, NewSession } from './caller'
import { withPasswords } from './passwords'
import type { RateLimits } from './rate-limits'

const minuteMs = 60_000
/** Wrong passwords for one account, on a device that its owner has used, or from one address: then one each quarter of an hour. */
const perAccountThere = { most: 10, periodMs: 150 * minuteMs }
/** The same from all addresses, since somebody may have many. */
const perAccount = { most: 100, periodMs: 480 * minuteMs }
/** Wrong passwords for any accounts from one address, on new devices. Many learners may share that of a school. */
const perAddress = { most: 200, periodMs: 30 * minuteMs }
/**
 * The first few for each account count here instead. So somebody who guesses at hundreds of accounts uses up
 * what is left for these, but not for the other learners at the address.
 */
const firstPerAddress = { most: 1000, periodMs: 150 * minuteMs }
const mostFirst = 2

interface SignIn {
  readonly account: Account
  readonly password: string
  /** The session that a right password opens. */
  readonly session: NewSession
}

/** Tells whether a password is right, or refuses to if too many were wrong. */
export async function isRightPassword(
  { account: { id, password: stored }, password, session }: SignIn,
  caller: Caller,
  { rateLimits, store }: { readonly rateLimits: RateLimits; readonly store: Store },
): Promise<boolean> {
  const { network } = caller
  const { device } = session
  const sql = 'SELECT 1 FROM TrustedDevice WHERE userId = ? AND device = ?'
  const isKnown = (await store.first(sql, id, device)) !== undefined
  const place = isKnown ? `on ${device}` : `from ${network}`
  const own = { name: `passwords of ${id} ${place}`, ...perAccountThere }
  // The app sends a sign-in again whose answer comes too late. What was counted once finds out nothing more.
  const { content } = caller.receiptFor([id, session.id, password].join(' '), true)
  const guess = { name: `guess ${content}`, most: 1 }
  const isRepeated = async () => (await rateLimits.recent(guess)) > 0
  async function sharedLimits() {
    if (isKnown) return []
    const isFirst = (await rateLimits.recent(own)) < mostFirst
    return [
      isFirst
        ? { name: `first passwords from ${network}`, ...firstPerAddress }
        : { name: `passwords from ${network}`, ...perAddress },
      { name: `passwords of ${id}`, ...perAccount },
    ]
  }

  // What is refused now doesn't have to wait for that.
  await rateLimits.check([...((await isRepeated()) ? [] : [own]), ...(await sharedLimits())])
  return withPasswords(caller, async ({ matches }) => {
    const shared = await sharedLimits()
    await rateLimits.check(shared)
    const isNew = await store.write(async () => {
      if (await isRepeated()) return false
      await rateLimits.count(own.name, own.most, own.periodMs)
      await rateLimits.add(guess)
      return true
    })
    const isRight = await matches(password, stored)
    // What is shared counts only wrong passwords, so any number of learners can sign in at the same time.
    if (isRight) await rateLimits.forget(own)
    else if (isNew) for (const limit of shared) await rateLimits.add(limit)
    return isRight
  })
}
