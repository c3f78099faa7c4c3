import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { DatabasePlan } from '../../shared/packed/databases'
import { Card, Topic } from '../../shared/records'
import { simpleName } from '../../shared/records/record'
import { addColumns, columnNames, createTable, type Value } from '../../shared/records/row'
import { type Binding, createBinding } from './binding'
import { type Change, type Connection, lastEntries, type Rows, StorageError } from './connection'
import { type DatabaseName, databasePlans } from './databases'
import { firstUpgrade, learnerUpgrades } from './upgrades'

/** Not part of the plans, which the page loads as well. */
const upgradesOf: Partial<Record<DatabaseName, readonly string[]>> = { learner: learnerUpgrades }

export interface Engine extends Connection {
  /** Closes a file. It is opened again when it is next used. */
  close(file: string): Promise<void>
  /** Closes all files, so that another window of the app can use them. Must begin a task of its own. */
  closeAll(): void
  /** Opens them again. Returns whether another window has changed the learner's data meanwhile. */
  reopen(): Promise<boolean>
}

/** Opens each database on first use, and answers requests in order. */
export function createEngine(
  sqlite: Sqlite3Static | Promise<Sqlite3Static>,
  openFile: (plan: DatabasePlan) => Promise<Database>,
): Engine {
  let bind: Binding
  const databases = new Map<DatabaseName, Promise<Database>>()
  const opened = new Map<DatabaseName, Database>()
  /** How often each file had been changed when it was closed. */
  const left = new Map<DatabaseName, unknown>()
  let isOutdated = false

  function open(name: DatabaseName) {
    let database = databases.get(name)
    if (!database) {
      database = openFile(databasePlans[name]).then(async file => {
        bind ??= createBinding(await sqlite)
        return prepare(name, file)
      })
      databases.set(name, database)
      database.catch(() => databases.delete(name))
    }
    return database
  }

  function prepare(name: DatabaseName, file: Database) {
    try {
      const plan = databasePlans[name]
      const isOwn = !('packed' in plan)
      const isFirst = !left.has(name)
      // No other connection uses the file, so SQLite needn't check for changes before each statement.
      file.exec('PRAGMA locking_mode = EXCLUSIVE')
      // Closing would delete the journal, which is half of the reserve.
      if (isOwn) file.exec('PRAGMA journal_mode = PERSIST')
      if (isOwn && !isFirst && left.get(name) !== countChanges(file)) isOutdated = true
      withReserve(file, () => updateTables(file, plan, upgradesOf[name]))
      if (isOwn && isFirst) keepReserve(file)
    } catch (error) {
      // Otherwise no window could use it.
      file.close()
      throw error
    }
    opened.set(name, file)
    return file
  }

  function close(name: DatabaseName) {
    const file = opened.get(name)
    if (!file) return
    left.set(name, countChanges(file))
    databases.delete(name)
    opened.delete(name)
    file.close()
  }

  return {
    open: async name => void (await open(name)),
    read: async (name, sql, args) => {
      const database = await open(name)
      return attempt(sql, () => read(database, sql, args))
    },
    write: async (name, changes, entry) => {
      const database = await open(name)
      withReserve(database, () => write(database, changes, bind, entry))
    },
    keep: async () => {},
    async close(file) {
      // Requests that already have this database finish before the next task.
      await new Promise(resolve => setTimeout(resolve))
      for (const name of opened.keys()) if (databasePlans[name].file === file) close(name)
    },
    closeAll: () => [...opened.keys()].forEach(close),
    async reopen() {
      await Promise.allSettled([...left.keys()].map(open))
      const hasChanged = isOutdated
      isOutdated = false
      return hasChanged
    },
  }
}

/** SQLite counts in the file itself how often it was opened and changed. */
const countChanges = (database: Database) =>
  database.selectValue('SELECT hex(substr(data, 25, 4)) FROM sqlite_dbpage WHERE pgno = 1')

/**
 * Adds the table's name to the error. This reveals no personal data, since statements contain only
 * placeholders.
 */
function attempt<T>(sql: string, run: () => T): T {
  try {
    return run()
  } catch (error) {
    const [, table] = /(?:FROM|INTO) (\w+)/i.exec(sql) ?? []
    // What a full device refuses isn't wrong, and is tried again.
    const problem = fullErrors.test(String(error)) ? 'full' : 'statement'
    throw new StorageError(problem, `${table}: ${error}`)
  }
}

/**
 * The browser's error name, and SQLite's errors when a write or an import fails, or there is no place for a new file.
 * Firefox and Safari have no name for a full disk, and in the end Firefox doesn't even find the files that are there.
 */
export const fullErrors =
  /QuotaExceeded|UnknownError|Entry not found|SQLITE_FULL|SQLITE_IOERR|SQLITE_CANTOPEN|Expected to write|No available handles/

/**
 * Keeps some room in the file for the time when the device is full. Without it, the device couldn't even note what was
 * sent, or log out.
 */
function keepReserve(database: Database) {
  const size = 256 * 1024
  try {
    database.exec(`CREATE TABLE IF NOT EXISTS Reserve AS SELECT zeroblob(${size}) AS content`)
    // SQLite first copies what it replaces to its journal, which then keeps this length.
    database.exec(
      `UPDATE Reserve SET content = randomblob(${size}) WHERE content = zeroblob(${size})`,
    )
  } catch (error) {
    console.warn('No room for a reserve:', error)
  }
}

/** On a full device, runs the work once more with the room of the reserve. */
function withReserve(database: Database, work: () => void) {
  try {
    work()
  } catch (error) {
    if (!fullErrors.test(String(error)) || !freeReserve(database)) throw error
    work()
  }
}

/** Returns whether there was a reserve. */
function freeReserve(database: Database) {
  try {
    database.exec('DROP TABLE Reserve')
    return true
  } catch {
    return false
  }
}

/** Creates missing tables and columns, and runs the upgrades that the database lacks. */
function updateTables(database: Database, plan: DatabasePlan, upgrades: readonly string[] = []) {
  // Enough for the progress of years, whose rows arrive in no order of the indexes.
  if (!plan.packed) database.exec('PRAGMA cache_size = -16000')
  const mark = markOf(plan, upgrades)
  const last = database.selectValue('PRAGMA application_id')
  if (last === mark) return
  const { tables, indexes = {} } = plan
  database.transaction(() => {
    const done = Number(database.selectValue('PRAGMA user_version'))
    // The latest version may have been taken back, or one that is still open in a window has used the database. What an
    // earlier one has stored since lacks its columns and upgrades.
    const wentBack = !plan.packed && noteVersion(database, plan, upgrades, mark) !== last
    // The upgrades say nothing of databases that are older than the first one expects.
    const beginsAnew = wentBack || done < firstUpgrade - 1
    const extended: string[] = []
    for (const [table, type] of Object.entries(tables)) {
      database.exec(createTable(table, type))
      const existing = database.selectValues(`SELECT name FROM pragma_table_info('${table}')`)
      const additions = addColumns(table, type, existing as string[])
      for (const sql of additions) database.exec(sql)
      if (additions.length) extended.push(simpleName(type))
    }
    // Own cards are fetched with their topics.
    if (extended.includes(simpleName(Card))) extended.push(simpleName(Topic))
    // Fetched rows lack what other devices have stored in the new columns, so they are fetched again.
    if ('KnownMark' in tables) {
      if (beginsAnew) takeBackMarks(database)
      for (const kind of extended) {
        database.exec({ sql: 'UPDATE KnownMark SET mark = 0 WHERE id LIKE ?', bind: [`${kind} %`] })
      }
    }
    for (const [name, columns] of Object.entries(indexes)) {
      database.exec(`CREATE INDEX IF NOT EXISTS ${name} ON ${columns}`)
    }
    for (const sql of upgrades.slice(beginsAnew ? 0 : done + 1 - firstUpgrade)) database.exec(sql)
    const latest = firstUpgrade - 1 + upgrades.length
    if (latest > done) database.exec(`PRAGMA user_version = ${latest}`)
    database.exec(`PRAGMA application_id = ${mark}`)
  })
}

/** A hash of the plan and its upgrades. If it is stored in the database, the tables are up to date. */
function markOf({ tables, indexes }: DatabasePlan, upgrades?: readonly string[]) {
  const made = Object.entries(tables).map(([table, type]) => createTable(table, type))
  let mark = 0
  for (const character of JSON.stringify([made, indexes, upgrades])) {
    mark = (Math.imul(mark, 31) + character.charCodeAt(0)) | 0
  }
  return mark
}

/**
 * Notes this version of the app if no later one has used the database. Otherwise keeps the marks up to which that has
 * fetched everything. Returns the mark of the latest version before.
 */
function noteVersion(
  database: Database,
  { tables }: DatabasePlan,
  upgrades: readonly string[],
  mark: number,
) {
  database.exec('CREATE TABLE IF NOT EXISTS LatestVersion(size integer, mark integer)')
  const [latest] = database.selectArrays('SELECT size, mark FROM LatestVersion')
  // Later versions have more upgrades, or more columns.
  const columns = Object.values(tables).flatMap(columnNames)
  const size = 1000 * (firstUpgrade + upgrades.length) + columns.length
  if (!latest || size >= Number(latest[0])) {
    database.exec(`DELETE FROM LatestVersion; INSERT INTO LatestVersion VALUES(${size}, ${mark})`)
  } else if (latest[1] === database.selectValue('PRAGMA application_id')) {
    database.exec('DROP TABLE IF EXISTS LatestMark')
    database.exec('CREATE TABLE LatestMark AS SELECT id, mark FROM KnownMark')
  }
  return latest?.[1]
}

/** Lets all be fetched again that an earlier version may have stored. Without its notes, that is everything. */
function takeBackMarks(database: Database) {
  database.exec(`CREATE TABLE IF NOT EXISTS LatestMark(id, mark);
    UPDATE KnownMark SET mark = min(CAST(mark AS INTEGER), coalesce(
      (SELECT CAST(mark AS INTEGER) FROM LatestMark WHERE LatestMark.id = KnownMark.id), 0));
    DROP TABLE LatestMark`)
}

function read(database: Database, sql: string, args: readonly Value[]): Rows {
  const statement = database.prepare(sql)
  try {
    args.forEach((value, index) => {
      statement.bind(index + 1, value)
    })
    const columns = statement.getColumnNames()
    const values: Value[] = []
    const row: Value[] = []
    while (statement.step()) {
      statement.get(row)
      for (const value of row) values.push(value)
    }
    return { columns, values }
  } finally {
    statement.finalize()
  }
}

function write(database: Database, changes: readonly Change[], bind: Binding, entry?: string) {
  database.transaction('IMMEDIATE', () => {
    if (entry && !isNew(database, entry)) return
    for (const { sql, values } of changes)
      attempt(sql, () => runForRows(database, sql, values, bind))
  })
}

/** A window that was stopped long ago may still wait with a change. */
const mostWindows = 200
/** A window that has ended leaves at most these entries in the journal, though they are written. */
const mostRecent = 50

/**
 * Whether this entry of the journal wasn't written yet. Each window numbers its entries. The last number of each is
 * stored in the same transaction, so that none is repeated when the next start or another window finds it in the journal.
 *
 * After an update, an earlier version may still be open in a window. It looks for the entry itself, and the first version
 * soon forgets what others have noted. So the entries have a list that all share, and the numbers one of their own.
 */
function isNew(database: Database, entry: string) {
  const isNewHere = note(database, 'last journal numbers', entry.replace('.', ':'))
  return note(database, lastEntries, entry) && isNewHere
}

/** Adds an entry to a list. Returns false if this has the entry, or a later number of its window. */
function note(database: Database, list: string, entry: string) {
  const known = database.selectValue('SELECT content FROM Kept WHERE id = ?', list)
  const ids = known ? String(known).split(' ') : []
  const [window, number = 0] = entry.split(':')
  const last = ids.find(id => id.split(':')[0] === window)
  if (last && Number(last.split(':')[1] ?? 0) >= Number(number)) return false
  const outdated = [last, ...ids.filter(id => id.includes('.')).slice(0, -mostRecent)]
  const latest = [...ids.filter(id => !outdated.includes(id)), entry].slice(-mostWindows)
  database.exec({
    sql: 'INSERT OR REPLACE INTO Kept(id, content) VALUES(?, ?)',
    bind: [list, latest.join(' ')],
  })
  return true
}

function runForRows(database: Database, sql: string, values: readonly Value[], bind: Binding) {
  const statement = database.prepare(sql)
  try {
    const width = statement.parameterCount
    let start = 0
    do {
      bind(statement, values, start)
      statement.stepReset()
      start += width
    } while (start < values.length)
  } finally {
    statement.finalize()
  }
}
