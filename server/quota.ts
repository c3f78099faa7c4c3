import { Attempts } from './attempts'
import { Refused } from './refused'
import type { Store } from './store'
import type { Tables } from './tables'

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
const others: readonly (readonly [table: string, text: string, isTheirs: string])[] = [
  ['CardData', 'cardIds', `id IN (SELECT id FROM Topic WHERE ${isTheirs})`],
  ['Discussion', 'content', isTheirs],
  ['Message', 'content', 'senderId = ?'],
  ['Activity', 'message', isTheirs],
  ['Challenge', 'dataJson', 'createUserId = ?'],
  ['ChallengePair', 'answers', 'hostId = ?'],
  ['Answer', 'reply', 'session = ?'],
]

/** Limits what each account stores in the database, and what comes from each address. */
export class Quota {
  /** What each address has sent since it was last counted. */
  private readonly sent = new Map<string, number>()
  /** What each account may send before it is measured again. */
  private readonly left = new Map<string, { characters: number; since: number }>()

  constructor(
    private readonly store: Store,
    private readonly tables: Tables,
    private readonly most = mostKept,
  ) {}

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

  /** Counts what is stored for somebody at this address, pictures too. */
  async takeAt(network: string, size: number) {
    const sum = (this.sent.get(network) ?? 0) + size
    const steps = Math.floor(sum / step)
    this.sent.set(network, sum % step)
    const attempts = new Attempts(this.store)
    for (let count = 0; count < steps; count++) {
      await attempts.count(`megabytes from ${network}`, mostSteps, dayMs)
    }
  }

  private async measure(userId: string) {
    let sum = 0
    const add = async (table: string, texts: readonly string[], condition: string) => {
      const lengths = texts.map(text => `coalesce(octet_length(${text}), 0)`).join(' + ')
      const sql = `SELECT coalesce(sum(${lengths} + ${rowSize}), 0) AS sum FROM ${table} WHERE ${condition}`
      sum += (await this.store.first<{ sum: number }>(sql, userId))!.sum
    }
    for (const { table, texts } of Object.values(this.tables)) {
      if (texts.includes('userId')) await add(table, texts, isTheirs)
    }
    for (const [table, text, condition] of others) await add(table, [text], condition)
    return sum
  }
}
