import { Refused } from '../basics/refused'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'
import { type Attempts, tooMany } from './attempts'
import type { Caller } from './caller'

/** In bytes: more than the busiest learner gathers in ten years. */
const mostKept = 60 * 1024 * 1024
/** What a row takes beside its texts. */
const rowSize = 100
/** How much an account sends until its stored data are measured again. */
const step = 4 * 1024 * 1024
/** A full account isn't measured more often than this. */
const restMs = 60_000
/** Steps that may come from one address in a day, since one person can open many accounts. */
const mostSteps = 500
const dayMs = 86_400_000

const isTheirs = 'userId = ?'

/** What learners write outside the tables of records with a `userId`. */
export const otherTexts: readonly (readonly [table: string, text: string, isTheirs: string])[] = [
  ['CardData', 'cardIds', `id IN (SELECT id FROM Topic WHERE ${isTheirs})`],
  ['Discussion', 'content', isTheirs],
  ['Message', 'content', 'senderId = ?'],
  ['Activity', 'message', isTheirs],
  ['Challenge', 'dataJson', 'createUserId = ?'],
  ['ChallengePair', 'answers', 'hostId = ?'],
  ['Answer', 'reply', 'session = ?'],
]

/** Limits what each account stores in the database, and how much is sent from each address. */
export class Quota {
  private readonly store: Store
  private readonly tables: Tables
  private readonly attempts: Attempts
  /** What was sent from each address since this was last counted in the database. */
  private readonly sent = new Map<string, number>()
  /** When the addresses that have reached their limit may store something again. */
  private readonly fullUntil = new Map<string, number>()
  /** What each account may send before it is measured again. */
  private readonly left = new Map<string, { characters: number; since: number }>()

  constructor(
    { attempts, store, tables }: { attempts: Attempts; store: Store; tables: Tables },
    private readonly most = mostKept,
  ) {
    this.attempts = attempts
    this.store = store
    this.tables = tables
  }

  /** Refuses what a caller wants to store, if the account or the address has no room for it. */
  async check(caller: Caller, characters: number) {
    this.checkAddress(caller)
    if (caller.account) await this.take(caller.account.id, characters)
  }

  async take(userId: string, characters: number) {
    let known = this.left.get(userId) ?? { characters: step, since: Date.now() }
    if (
      characters > known.characters &&
      (known.characters > 0 || Date.now() > known.since + restMs)
    ) {
      const free = this.most - (await this.measure(userId))
      known = { characters: Math.min(free, step), since: Date.now() }
    }
    this.left.set(userId, known)
    if (known.characters <= 0) {
      throw new Refused('noRoom', 'The account has no room for more. Please write to us')
    }
    known.characters -= characters
  }

  /** Refuses until the day is over, once too much was stored from the address. */
  checkAddress(caller: Caller) {
    const endsAt = this.fullUntil.get(counterOf(caller)) ?? 0
    const leftMs = endsAt - Date.now()
    // After a correction of the clock, more than a day may seem to be left.
    if (leftMs > 0 && leftMs <= dayMs) throw tooMany(endsAt)
  }

  /** Counts what was stored. */
  async count(caller: Caller, size: number) {
    const name = counterOf(caller)
    const sum = (this.sent.get(name) ?? 0) + size
    this.sent.set(name, sum % step)
    for (let counted = step; counted <= sum; counted += step) {
      const { count, endsAt } = await this.attempts.count(name, Number.POSITIVE_INFINITY, dayMs)
      if (count >= mostSteps) this.fullUntil.set(name, endsAt)
    }
  }

  /** Forgets less than a step for each address, and those whose day is over. */
  freeMemory() {
    this.sent.clear()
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

/** Guests are counted apart, so that they can't use up what learners need. */
const counterOf = ({ account, network }: Caller) =>
  `megabytes from ${account ? '' : 'guests at '}${network}`
