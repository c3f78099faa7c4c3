import { Waiting } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { keyColumn } from '../../../shared/records/row'
import { among } from '../../storage/store'
import type { Merging } from './exchange'
import type { LocalTable, Owned } from './local-table'
import type { Owner } from './owner'
import type { WaitingChange } from './waiting-change'

const timeOf = ({ lastUpdate = -1 }: Owned) => lastUpdate

/** The record that was changed last wins. */
export const newestWins = {
  waits: 'deletion',

  async merge<T extends Owned>(here: LocalTable<T>, theirs: readonly T[]) {
    const newer = 'EXISTS (SELECT 1 FROM Waiting WHERE id = ? AND CAST(time AS INTEGER) > ?)'
    const changes = here.store.savingUnless(newer, theirs, record => [
      here.waitingId(here.keyOf(record)),
      timeOf(record),
    ])
    return [...changes, ...here.keepingDeleted(theirs)]
  },

  /** Newer records of the learner stay. */
  async receive<T extends Owned>(here: LocalTable<T>, records: readonly T[]) {
    const known = await here.known(records)
    return here.saving(
      records.filter(record => {
        const existing = known.get(here.keyOf(record))
        // Some keys don't contain the user's id; then this is the guest's own row.
        const isMoved = existing?.userId !== record.userId
        return !existing || isMoved || timeOf(existing) < timeOf(record)
      }),
    )
  },

  async waitAgain<T extends Owned>(here: LocalTable<T>) {
    const left = (await here.load()).map(record => here.toWaiting(record))
    const isLeft = new Set(left.map(({ id }) => id))
    return [...left, ...(await here.loadDeleted()).filter(({ id }) => !isLeft.has(id))]
  },

  /** A lost deletion doesn't count if the record was changed later on another device. */
  renew: <T extends Owned>(here: LocalTable<T>, _lost: WaitingChange, record: T) =>
    here.toWaiting(record),
} satisfies Merging<Owned>

interface GoingOn<T extends Owned> {
  /** The service's record with what was done here, `apart` from it if it hadn't arrived yet. */
  after(theirs: T, mine: T, apart: boolean): T
  /**
   * For records to which several devices add: whether the first one has something that the second one lacks. Then
   * both are joined, whichever is newer.
   */
  hasMore?(one: T, other: T, apart: boolean): boolean
  /** Fetches the service's versions of these records. */
  fetch(owner: Owner, mine: readonly T[]): Promise<readonly T[]>
}

/**
 * The same for records that grow with each practice. On a new device, the learner may practise offline before the
 * service's record has arrived. The one made here is then noted as begun, and goes on from the service's before it is
 * sent. Otherwise, it would replace the history of years.
 */
export const newestGoesOn = <T extends Owned>({ after, fetch, hasMore }: GoingOn<T>) =>
  ({
    ...newestWins,

    async merge(here: LocalTable<T>, theirs: readonly T[]) {
      const begun = await loadBegun(here)
      const met = theirs.filter(record => begun.has(here.keyOf(record)))
      const mine = await here.known(hasMore ? theirs : met)
      const grown = theirs.flatMap(record => {
        const own = mine.get(here.keyOf(record))
        if (!own) return []
        const apart = begun.has(here.keyOf(record))
        const isNewer = timeOf(own) > timeOf(record)
        const isJoined = hasMore
          ? hasMore(own, record, apart) || (isNewer && hasMore(record, own, apart))
          : isNewer
        return isJoined ? after(record, own, apart) : []
      })
      return [
        ...(await newestWins.merge(here, theirs)),
        ...here.saving(grown),
        ...ending(here, met.map(here.keyOf)),
      ]
    },

    async receive(here: LocalTable<T>, records: readonly T[]) {
      const known = hasMore ? await here.known(records) : new Map<Id, T>()
      const joined = records.map(record => {
        const own = known.get(here.keyOf(record))
        return own && hasMore?.(own, record, true) ? after(own, record, true) : record
      })
      return [...(await newestWins.receive(here, joined)), ...(await beginning(here, records))]
    },

    begin: beginning,

    async push(exchange) {
      const { here } = exchange
      const begun = await loadBegun(here)
      if (!(await exchange.isUpToDate())) {
        // Of what several devices add to, the service may have more, whoever began it.
        const changed = hasMore ? (await here.loadUnsent()).map(({ recordId }) => recordId) : []
        const ids = [...new Set([...begun, ...changed])]
        const mine = await here.load(among(keyColumn(here.type)), [ids])
        if (mine.length) await exchange.take({ result: await fetch(here.owner, mine) })
      }
      // The service has no others.
      await here.database.write(ending(here, [...begun]))
      const waiting = await here.loadUnsent()
      const later = await loadBegun(here)
      await exchange.pushAll(waiting.filter(({ recordId }) => !later.has(recordId)))
    },
  }) satisfies Merging<T>

const begunKind = <T extends Owned>({ kind }: LocalTable<T>) => `${kind} begun`

/** The keys of the records that were made here before the service's could arrive. */
export async function loadBegun<T extends Owned>(here: LocalTable<T>): Promise<ReadonlySet<Id>> {
  const own = [here.owner.userId, begunKind(here)]
  const rows = await here.waiting.load('userId = ? AND kind = ?', own)
  return new Set(rows.map(({ recordId }) => recordId))
}

async function beginning<T extends Owned>(here: LocalTable<T>, records: readonly T[]) {
  if (!here.owner.hasAccount || (await here.isKnown())) return []
  const known = await here.known(records)
  const begun = records.map(here.keyOf).filter(recordId => !known.has(recordId))
  const { userId } = here.owner
  const kind = begunKind(here)
  return here.waiting.saving(
    begun.map(recordId => Waiting.create({ id: `${kind} ${recordId}`, kind, recordId, userId })),
  )
}

const ending = <T extends Owned>(here: LocalTable<T>, begun: readonly Id[]) =>
  begun.length
    ? here.waiting.removing(`kind = ? AND ${among('recordId')}`, [begunKind(here), begun])
    : []
