import { dayMs } from '../../shared/basics/day'
import { Refused } from '../basics/refused'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'
import type { Caller } from './caller'
import { type Limit, type RateLimits, tooMany } from './rate-limits'

/** In bytes: more than the busiest learner gathers in ten years. */
const mostKept = 60 * 1024 * 1024
/** What a row takes beside its texts. */
const rowSize = 100
/** In bytes: so much more is kept of who deletes, since the deletion itself has to be stored until it is measured. */
const reserve = 20 * 1024 * 1024
/** How much an account sends until its stored data are measured again. */
const step = 4 * 1024 * 1024
/** A full account isn't measured more often than this. */
const remeasureMs = 60_000
const megabyte = 1024 * 1024
/** In megabytes: what may be stored in a day from one address, since one person can open many accounts. */
const perAddress = { most: 2000, periodMs: dayMs }
/** So it takes many accounts to use up the share of an address. */
const perAccount = { most: 200, periodMs: dayMs }

const isTheirs = 'userId = ?'

/** What learners write outside the tables of records with a `userId`. */
export const otherTexts: readonly (readonly [table: string, text: string, isTheirs: string])[] = [
  ['CardData', 'cardIds', `id IN (SELECT id FROM Topic WHERE ${isTheirs})`],
  ['Discussion', 'content', isTheirs],
  ['Notice', 'content', 'senderId = ?'],
  ['Activity', 'message', isTheirs],
  ['Challenge', 'dataJson', 'createUserId = ?'],
  ['ChallengePair', 'answers', 'hostId = ?'],
  ['RequestReply', 'reply', 'owner = ?'],
]

/** Limits what each account stores in the database, and how much is sent from each address. */
export class Quota {
  private readonly store: Store
  private readonly tables: Tables
  private readonly rateLimits: RateLimits
  /** In bytes: what was stored from each address and account since this was last counted in the database. */
  private readonly uncounted = new Map<string, number>()
  /** When the addresses and accounts that have reached their limit may store something again. */
  private readonly fullUntil = new Map<string, number>()
  /** In bytes: what each account has stored in this hour. */
  private readonly lately = new Map<string, number>()
  /** What each account may send before it is measured again. */
  private readonly left = new Map<string, { characters: number; since: number }>()

  constructor(
    { rateLimits, store, tables }: { rateLimits: RateLimits; store: Store; tables: Tables },
    private readonly most = mostKept,
  ) {
    this.rateLimits = rateLimits
    this.store = store
    this.tables = tables
  }

  /**
   * Refuses what a caller wants to store, if the account or the address has no room for it. Whoever only deletes can do
   * so with a full account.
   */
  async check(caller: Caller, characters: number, isDeleting = false) {
    this.checkAddress(caller)
    if (caller.account) await this.take(caller.account.id, characters, isDeleting)
  }

  async take(userId: string, characters: number, isDeleting = false) {
    let known = this.left.get(userId) ?? { characters: step, since: Date.now() }
    if (
      characters > known.characters &&
      (known.characters > 0 || Date.now() > known.since + remeasureMs)
    ) {
      const free = this.most - (await this.measure(userId))
      known = { characters: Math.min(free, step), since: Date.now() }
    }
    this.left.set(userId, known)
    if (known.characters <= (isDeleting ? -reserve : 0)) {
      throw new Refused('noRoom', 'The account has no room for more. Please write to us')
    }
    known.characters -= characters
  }

  /** Refuses for a while, once too much was stored from the address or by the account. */
  checkAddress(caller: Caller) {
    for (const { name } of this.sharesOf(caller)) {
      const waitMs = (this.fullUntil.get(name) ?? 0) - Date.now()
      // After a correction of the clock, more than a day may seem to be left.
      if (waitMs > 0 && waitMs <= dayMs) throw tooMany(waitMs)
    }
  }

  /** Counts what was stored. A short request may store much, such as a copy of a long card set. */
  async count(caller: Caller, sent: number, stored = sent) {
    const size = Math.max(sent, stored)
    for (const share of this.sharesOf(caller)) {
      const sum = (this.uncounted.get(share.name) ?? 0) + size
      this.uncounted.set(share.name, sum % megabyte)
      if (sum < megabyte) continue
      const waitMs = await this.rateLimits.add(share, Math.floor(sum / megabyte))
      if (waitMs > 0) this.fullUntil.set(share.name, Date.now() + waitMs)
    }
    const { account } = caller
    if (!account) return
    this.lately.set(account.id, (this.lately.get(account.id) ?? 0) + size)
    const known = this.left.get(account.id)
    if (!known || known.characters <= 0) return
    known.characters -= size - sent
    // The next request has the account measured.
    if (known.characters <= 0) this.left.set(account.id, { characters: 0, since: 0 })
  }

  /**
   * The first megabyte of each account in an hour is counted apart. Most learners need no more, and can save it
   * however much others at their address store.
   */
  private sharesOf({ account, group }: Caller): readonly Limit[] {
    const ofGroup = { name: `megabytes of ${group}`, ...perAddress }
    if (!account) return [ofGroup]
    if ((this.lately.get(account.id) ?? 0) < megabyte) {
      return [{ ...ofGroup, name: `first ${ofGroup.name}` }]
    }
    return [{ name: `megabytes of ${account.id}`, ...perAccount }, ofGroup]
  }

  /** Begins a new hour. */
  freeMemory() {
    this.uncounted.clear()
    this.lately.clear()
    for (const [name, endsAt] of this.fullUntil) {
      if (endsAt < Date.now()) this.fullUntil.delete(name)
    }
  }

  private async measure(userId: string) {
    let sum = 0
    const add = async (table: string, texts: readonly string[], condition: string) => {
      const lengths = texts.map(text => `coalesce(octet_length(${text}), 0)`).join(' + ')
      const sql = `SELECT coalesce(sum(${lengths} + ${rowSize}), 0) AS sum FROM ${table} WHERE ${condition}`
      sum += (await this.store.first<{ sum: number }>(sql, userId))!.sum
    }
    for (const { name, texts } of Object.values(this.tables)) {
      if (texts.includes('userId')) await add(name, texts, isTheirs)
    }
    for (const [table, text, condition] of otherTexts) await add(table, [text], condition)
    return sum
  }
}
