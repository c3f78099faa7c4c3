import { Refused } from './refused'

const periodMs = 15 * 60_000

/** Counts tries to sign in, so that nobody can try many passwords. */
export class Attempts {
  private counts = new Map<string, number>()
  private endsAt = 0

  /** Counts before the password is looked at, since tries may come at the same time. */
  count(key: string, most: number) {
    const now = Date.now()
    if (now >= this.endsAt) {
      this.counts = new Map()
      this.endsAt = now + periodMs
    }
    const count = (this.counts.get(key) ?? 0) + 1
    if (count > most) {
      const minutes = Math.ceil((this.endsAt - now) / 60_000)
      throw new Refused('tooManyAttempts', `Too many attempts. Please try again in ${minutes} min`)
    }
    this.counts.set(key, count)
  }

  forget(key: string) {
    this.counts.delete(key)
  }
}

/** Whose network an address is in: with IPv6 each house has endlessly many addresses. */
export function networkOf(address: string) {
  if (address.includes('.')) return address
  const [start = ''] = address.split('::')
  return [...start.split(':'), '0', '0', '0', '0'].slice(0, 4).join(':')
}
