import { joined, mostAheadMs } from '../../shared/learning/review'
import { newUserSetting } from '../../shared/learning/settings'
import { CardProgress, type MyCardData, ScoreHistory } from '../../shared/records'
import type { Id } from '../../shared/records/fields'
import {
  keyOf,
  type RecordType,
  recordTypeOf,
  unsentFields,
  withUnsent,
} from '../../shared/records/record'
import { keyColumn } from '../../shared/records/row'
import { partLength } from '../../shared/wire/limits'
import { Refused } from '../basics/refused'
import type { Caller } from '../callers/caller'
import type { RecordTable } from '../store/record-table'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'
import type { Live } from './live'
import { bringBackUsed } from './set-news'

/** Only rows about this are asked for; an id that is absent or not above 0 stands for all. */
type Narrowing = Readonly<Record<string, Id | undefined>>

type Save<T> = (caller: Caller, records: readonly T[]) => Promise<void>

/** Synchronises the rows of learners: returns what changed, and saves what a device sends. */
export class LearnerRows {
  private readonly savers = new Map<RecordType, Save<never>>()

  constructor(
    private readonly store: Store,
    private readonly tables: Tables,
    private readonly live: Live,
  ) {
    const { boxes, dailies, notes, profiles, scores } = tables
    const { settings, topicHistories, topicProgress } = tables
    const plain = [dailies, notes, profiles, scores, settings]
    for (const table of [...plain, boxes, topicHistories, topicProgress] as RecordTable<object>[]) {
      this.offer(table.type, (caller, records) => this.write(caller, table, records))
    }
    this.offer(CardProgress, (caller, records) => this.join(caller, records))
    // These follow from the answers.
    this.offer(ScoreHistory, async () => {})
  }

  /** Tells how records of a kind are saved. */
  offer<T extends object>(type: RecordType<T>, save: Save<T>) {
    this.savers.set(type as unknown as RecordType, save)
  }

  /** Saves records of any kinds, each in its own way. */
  async save(caller: Caller, records: readonly object[]) {
    caller.signedIn()
    for (const type of new Set(records.map(recordTypeOf))) {
      const save = type && this.savers.get(type)
      if (!save) throw new Refused('impossible', 'These records are not saved this way')
      await save(caller, records.filter(record => recordTypeOf(record) === type) as never[])
    }
  }

  /**
   * The caller's rows that changed since a mark. Very many come in parts: the reply's mark is that of the
   * last one, from which the device asks on.
   */
  async changed<T extends object>(
    caller: Caller,
    table: RecordTable<T>,
    userId: string | undefined,
    since = -1,
    { appId, ...about }: Narrowing = {},
  ): Promise<T[]> {
    const own = await caller.own(userId)
    const narrowing = Object.entries(about).filter(([, id]) => Number(id ?? 0) > 0)
    // Only a complete answer has a mark; after a partial one, other rows may still be missing.
    if (narrowing.length === 0) caller.mark ??= await caller.markOf(own)
    if (appId) narrowing.push(['appId', appId])
    const conditions = narrowing.map(([column]) => ` AND ${column} = ?`).join('')
    const values = narrowing.map(([, id]) => id!)
    const isAsked = `userId = ? AND mark > ?${conditions}`
    const { records, mark } = await table.selectPart(partLength, isAsked, own, since, ...values)
    if (mark !== undefined && caller.mark !== undefined) caller.mark = Math.min(caller.mark, mark)
    return records
  }

  /** Saves the caller's records of one kind. */
  async write<T extends object>(caller: Caller, table: RecordTable<T>, records: readonly T[]) {
    const mark = await this.store.nextMark(caller.signedIn().id)
    const { name, type } = table
    const keys = keysOf(caller, type, records)
    if (caller.knownMark !== undefined) {
      const [isOne, values] = among(keyColumn(type), keys)
      const newer = `SELECT 1 FROM ${name} WHERE userId = ? AND ${isOne} AND mark > ? LIMIT 1`
      // The device changed an older version of a row, so it has to merge and send again.
      if (await this.store.first(newer, caller.signedIn().id, values, caller.knownMark)) {
        throw new Refused('changedMeanwhile', 'Another device has changed this')
      }
    }
    // A change of the newest version is newer, whatever the device's clock says.
    const isNewest = caller.knownMark !== undefined
    const latest = records.map(record => ({ ...record, lastUpdate: undefined }))
    await table.save(isNewest ? latest : records, mark)
    await this.bringBack(caller, records, mark)
  }

  /** The sending device has deleted the cards, too, and hears of them as the others do. */
  private async bringBack(caller: Caller, records: readonly object[], mark: number) {
    const { id } = caller.signedIn()
    const used = records.flatMap(cardsUsedIn)
    if (used.length && (await bringBackUsed(id, used, mark, this.tables))) {
      this.live.publish(`learner/${id}`, { mark })
    }
  }

  /** Joins the answers that a device sends with those that are known, on whichever device they were given. */
  private async join(caller: Caller, records: readonly CardProgress[]) {
    const { id } = caller.signedIn()
    // Nobody else can change the learner's rows from here on.
    const mark = await this.store.nextMark(id)
    const { cardProgress, settings } = this.tables
    const [isOne, ids] = among('id', keysOf(caller, CardProgress, records))
    const known = await cardProgress.select(`userId = ? AND ${isOne}`, id, ids)
    const [setting = newUserSetting(id, false)] = await settings.select('userId = ?', id)
    const all = new Map(known.map(progress => [progress.id, progress]))
    const changed = new Map<string | undefined, CardProgress>()
    for (const record of records) {
      const before = all.get(record.id)
      // Once joined, a wrong time stays, and comes back with later answers. Devices correct theirs by the service's clock.
      const isAhead = (time = 0) => time > mark + mostAheadMs && !before?.answerTimes.includes(time)
      if (record.answerTimes.some(isAhead)) {
        throw new Refused('impossible', 'An answer is from the future')
      }
      const next = before ? joined(record, before, setting) : record
      if (next === before) continue
      all.set(record.id, next)
      // What the sender doesn't know of a card stays as it is.
      changed.set(record.id, withUnsent(next, unsentFields(record)))
    }
    await cardProgress.save([...changed.values()], mark)
    await this.bringBack(caller, [...changed.values()], mark)
    // What devices compute from the answers isn't told: two that don't agree would go on correcting each other.
    if (changed.size) this.live.publish(`learner/${id}`, { mark }, caller.session)
  }
}

/** The cards that somebody has practised, written about or marked. */
function cardsUsedIn(record: object): (Id | undefined)[] {
  const {
    cardBookmarks = [],
    cardId,
    cardIgnores = [],
  } = record as Partial<CardProgress & MyCardData>
  return [...(cardId ? [cardId] : []), ...cardBookmarks, ...cardIgnores]
}

/** The keys of the caller's own records. */
const keysOf = <T extends object>(caller: Caller, type: RecordType<T>, records: readonly T[]) =>
  records.map(record => {
    caller.signedIn((record as { userId?: string }).userId ?? '')
    const key = keyOf(type, record)
    if (!key) throw new Refused('impossible', 'A record has no id')
    return key
  })
