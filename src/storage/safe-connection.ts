import { newUuid } from '../../shared/basics/uuid'
import { type Change, type Connection, isFull, StorageError } from './connection'
import { type DatabaseName, databasePlans } from './databases'
import { EarlyRows } from './early-rows'
import { type JournalEntry, journal, type StoredEntry } from './journal'

/** The databases with the learner's own data. */
const ownNames = ['learner', 'account'] as const
type OwnName = (typeof ownNames)[number]
const isOwn = (name: DatabaseName): name is OwnName => ownNames.includes(name as OwnName)

/** Larger changes come from synchronisations and imports, which are repeated if they are interrupted. */
const mostValues = 5000

/**
 * A connection that loses nothing if the app is closed while the databases are loading or busy: changes
 * to the learner's data are also stored in the journal until the databases have them.
 *
 * A new device has no data, so it answers requests before the databases are open, from what was
 * written so far.
 *
 * | The databases | `isEarly` | `isBehind` | Reads | Changes |
 * | --- | --- | --- | --- | --- |
 * | of a new device are being opened. | yes | no | come from `rows`. | go into `rows` and the journal; `added` tells that there are more to move. |
 * | of an earlier visit are being opened. | no | no | wait. | are in the journal, and wait. |
 * | are open. | no | no | come from them. | are in the journal until they are written. |
 * | are open, but the device was too full for the journal. | no | yes | come from them. | wait until the journal is moved. |
 *
 * `lastNumber` and `noting` keep the order of the journal, and `catchingUp` lets only one change move it.
 */
export function connectSafely(later: Promise<Connection>, isNew: boolean): Connection {
  const rows = { learner: rowsOf('learner'), account: rowsOf('account') }
  let isEarly = isNew
  const ownWindow = newUuid().slice(-26).replace('-', '')
  let lastNumber = 0
  let added = 0
  /** Entries are stored in order, since an earlier one counts as written together with a later one. */
  let noting: Promise<unknown> = Promise.resolve()
  /** Whether the journal holds what a full device had no room for. */
  let isBehind = false
  let catchingUp = Promise.resolve()
  const recalled = isNew ? recall() : Promise.resolve()
  const opened = later.then(async connection => {
    if (isNew) await Promise.all(ownNames.map(connection.open))
    // Repeated until nothing was written meanwhile.
    for (let moved = -1; moved !== added; ) {
      moved = added
      await moveJournal(connection).catch(error => {
        if (isNew || !isFull(error)) throw error
        isBehind = true
      })
    }
    isEarly = false
    return connection
  })
  opened.catch(() => {}) // The error is handled where a database is opened.

  /** The databases, once they have all earlier changes. */
  async function upToDate() {
    const connection = await opened
    const catchUp = async () => {
      if (isBehind) await moveJournal(connection)
      isBehind = false
    }
    catchingUp = catchingUp.then(catchUp, catchUp)
    await catchingUp
    return connection
  }

  async function recall() {
    for (const { name, changes } of await loadJournal()) keep(name, changes)
  }

  /** Stores an entry in the journal at once, also if another window has the databases for a long time. */
  async function writeSafely(entry: JournalEntry) {
    const { name, changes } = entry
    const written = upToDate().then(connection => connection.write(name, changes, entry.id))
    const noted = noting.then(() => journal.add(entry))
    noting = noted.catch(() => written).catch(() => {})
    const unnote = () => noted.then(key => journal.remove(key)).catch(console.warn)
    try {
      await written
      void unnote()
    } catch (error) {
      await unnote()
      throw error
    }
  }

  function keep(name: DatabaseName, changes: readonly Change[]) {
    if (isOwn(name)) for (const change of changes) rows[name].write(change)
  }

  return {
    open: async name => (await (isOwn(name) ? opened : later)).open(name),
    async read(name, sql, args) {
      if (!isOwn(name)) return (await later).read(name, sql, args)
      await recalled
      const early = isEarly ? rows[name].read(sql, args) : undefined
      return early ?? (await opened).read(name, sql, args)
    },
    async write(name, changes) {
      if (!isOwn(name)) return (await later).write(name, changes)
      await recalled
      if (!isEarly && isLarge(changes)) return (await upToDate()).write(name, changes)
      const entry: JournalEntry = { id: `${ownWindow}.${++lastNumber}`, name, changes }
      if (!isEarly) return writeSafely(entry)
      keep(name, changes)
      added++
      try {
        await journal.add(entry)
      } catch (error) {
        console.warn('Not stored yet:', error)
        await (await opened).write(name, changes)
      }
    },
    keep: async isKept => (await later).keep(isKept),
  }
}

const rowsOf = (name: OwnName) => new EarlyRows(databasePlans[name].tables)

const loadJournal = () =>
  journal.load().catch((error): readonly StoredEntry[] => {
    console.warn(error)
    return []
  })

const isLarge = (changes: readonly Change[]) =>
  changes.reduce((sum, { values }) => sum + values.length, 0) > mostValues

/** Moves the entries that are left to their databases. */
export async function moveJournal(connection: Connection) {
  const entries = await loadJournal()
  if (!entries.length) return
  for (const name of ownNames) {
    const own = entries.filter(entry => entry.name === name)
    for (const { changes, id } of own) await connection.write(name, changes, id).catch(skipWrong)
  }
  await journal.remove(entries[0]!.key, entries.at(-1)!.key)
}

/** A change that SQLite refuses must not keep the app from starting. */
function skipWrong(error: unknown) {
  if (!(error instanceof StorageError) || error.problem !== 'statement') throw error
  console.error(error)
}
