import type { Merging } from './exchange'
import type { LocalTable, Owned } from './local-table'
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
