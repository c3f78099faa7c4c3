import { setTimeout } from 'node:timers/promises'
import pg from 'pg'
import { inParts } from '../../shared/basics/group'
import type { Value } from '../../shared/records/row'
import { Refused, Unavailable } from '../basics/refused'
import { among, toPostgres } from './sql'
import { type Argument, Store } from './store'

/** PostgreSQL can't store the character NUL in a text. */
const withoutNull = (value: string | undefined) => value?.replaceAll('\0', '')

function toBound(value: Argument) {
  if (typeof value === 'string') return withoutNull(value)
  return Array.isArray(value) ? value.map(withoutNull) : value
}

const { types } = pg
// All counts, times and averages of the service are safe as numbers.
for (const type of [types.builtins.INT8, types.builtins.NUMERIC]) types.setTypeParser(type, Number)

/** Another process has added a column since the statement was planned. The message differs by language. */
const isOutdated = (error: unknown) =>
  error instanceof pg.DatabaseError && error.routine === 'RevalidateCachedQuery'

/** Another process came between, or made the same row first: the next try sees what it did. */
const isConflict = (error: unknown) =>
  /^(40001|40P01|23505)$/.test(codeOf(error)) || isOutdated(error) || error instanceof OutOfOrder
const mostTries = 10

/** Another transaction has a mark that comes before those of this one. */
class OutOfOrder extends Error {}

const codeOf = (error: unknown) => String((error as { code?: unknown }).code)

/**
 * The server ends or refuses connections: it shuts down, starts, has too many or is closed for a while. Or somebody
 * else keeps for too long what a transaction needs.
 */
const isAway = (error: unknown) =>
  !(error instanceof pg.DatabaseError || error instanceof Refused) ||
  /^(08|25P03|57P|53|55000|55P03)/.test(codeOf(error))

/** Turns connection errors into `Unavailable`. */
const reached = <T>(answer: Promise<T>) =>
  answer.catch((error: Error) => {
    throw isAway(error)
      ? new Unavailable(`The database can't be reached: ${error.message || codeOf(error)}`, {
          cause: error,
        })
      : error
  })

/** A connection without any answer for so long counts as broken. */
const timeoutMs = 30_000
/** Statements that are sent at once, so that none waits for so long. */
const mostTogether = 1000
/** For what another transaction has locked. Whoever waits longer tries again later, and leaves the connection to others. */
const lockTimeoutMs = 3000
/** A transaction that asks nothing for so long belongs to a process that hangs or lost its network. */
const idleMs = 5000
/** Connections of each process for those who only read, however long the transactions wait. */
const mostReading = 4
/** Tables of many learners may take their time when a new version changes them. */
const setUpTimeoutMs = 3_600_000

/** Also makes those that aren't there yet, so that somebody else who is making one is waited for in the same order. */
const lockMarks = toPostgres(
  `INSERT INTO OwnerClock(owner, mark)
    SELECT value, 0 FROM json_each(?) ORDER BY value COLLATE BINARY
    ON CONFLICT(owner) DO UPDATE SET mark = OwnerClock.mark`,
)

const streamOf = (client: pg.PoolClient) => (client as unknown as pg.Client).connection.stream

/**
 * Lets the pool open another connection in place of this one. It has to be closed before: until then, the pool would give
 * its place to newcomers, and those who wait might never get one.
 */
async function replace(client: pg.PoolClient) {
  streamOf(client).destroy()
  await (client as unknown as pg.Client).end()
  client.release(true)
}

const retryMs = 1000
const channel = 'news'
const setUpLock = 1

interface Connection {
  readonly client: pg.PoolClient
  /** The owners whose marks the transaction has taken, so that nobody else gets one. */
  readonly marked: Set<string>
}

/** A PostgreSQL, or an engine that speaks its protocol, which several processes of the service share. */
export class PostgresStore extends Store<Connection> {
  readonly mostWriting = 8
  private readonly reading: pg.Pool
  private readonly writing: pg.Pool
  private readonly statements = new Map<string, { name: string; text: string }>()
  private planned = 0
  private readonly closing = new AbortController()
  private hearing?: Promise<void>

  constructor(private readonly url: string) {
    super()
    this.reading = this.openPool(mostReading)
    this.writing = this.openPool(this.mostWriting)
  }

  private openPool(max: number) {
    const pool = new pg.Pool({
      connectionString: this.url,
      max,
      pipeline: true,
      keepAlive: true,
      connectionTimeoutMillis: timeoutMs / 3,
      query_timeout: timeoutMs,
      lock_timeout: lockTimeoutMs,
      idle_in_transaction_session_timeout: idleMs,
    })
    // A connection that breaks is replaced with the next query. Without a listener each, also while it
    // is in use, it would end the process.
    pool.on('error', error => console.warn(`Lost a connection to the database: ${error}`))
    pool.on('connect', client => client.on('error', () => {}))
    return pool
  }

  async all<T>(sql: string, ...values: Argument[]) {
    this.checkConnection()
    return (await this.query(sql, values)).rows as T[]
  }

  async lists(sql: string, ...values: Argument[]) {
    this.checkConnection()
    return (await this.query(sql, values, 'array')).rows as Value[][]
  }

  async run(sql: string, ...values: Argument[]) {
    return (await this.query(sql, values, undefined, this.writing)).rowCount ?? 0
  }

  async runAll(sql: string, rows: readonly (readonly Argument[])[]) {
    // Within a transaction they are sent together and run one after the other, so the last ones wait for the others.
    for (const part of inParts(rows, mostTogether)) {
      await Promise.all(part.map(row => this.run(sql, ...row)))
    }
  }

  async define(sql: string) {
    const statement = { text: toPostgres(sql), query_timeout: setUpTimeoutMs }
    await reached((this.transaction?.connection.client ?? this.writing).query(statement))
  }

  async setUp(run: () => Promise<void>) {
    await this.checkEncoding()
    return this.write(async () => {
      // Another process may be changing large tables.
      await this.define('SET LOCAL lock_timeout = 0')
      await this.define(`SET LOCAL idle_in_transaction_session_timeout = ${2 * timeoutMs}`)
      await this.define(`SELECT pg_advisory_xact_lock(${setUpLock})`)
      await this.define('CREATE SEQUENCE IF NOT EXISTS ids')
      await this.skipNumbers()
      this.latest = await this.lastNumber()
      await run()
    })
  }

  private async checkEncoding() {
    const sql = "SELECT current_setting('server_encoding') AS encoding"
    const { encoding } = (await this.first<{ encoding: string }>(sql))!
    if (/^(UTF8|SQL_ASCII)$/.test(encoding)) return
    console.warn(
      `The database is encoded as ${encoding}, which lacks letters of some languages. Make a new one with --encoding UTF8.`,
    )
  }

  async columnsOf(table: string) {
    const sql = `SELECT column_name AS name FROM information_schema.columns
      WHERE table_schema = current_schema() AND table_name = ?`
    return (await this.all<{ name: string }>(sql, table)).map(({ name }) => name)
  }

  async hasIndex(name: string) {
    const sql = 'SELECT 1 FROM pg_indexes WHERE schemaname = current_schema() AND indexname = ?'
    return (await this.first(sql, name)) !== undefined
  }

  async close() {
    this.closing.abort()
    await Promise.all([this.reading.end(), this.writing.end()])
  }

  protected async transact<T>(run: (connection: Connection) => Promise<T>): Promise<T> {
    const marked = new Set<string>()
    for (let triesLeft = mostTries; ; triesLeft--) {
      try {
        return await this.tryOnce(run, marked)
      } catch (error) {
        if (!isConflict(error) || triesLeft <= 1) throw error
      }
    }
  }

  /** `marked` are the owners whose marks an earlier try has asked for. */
  private async tryOnce<T>(run: (connection: Connection) => Promise<T>, marked: Set<string>) {
    const client = await reached(this.writing.connect())
    let failure: unknown
    try {
      await reached(client.query('BEGIN'))
      if (marked.size) await reached(client.query(lockMarks, [[...marked]]))
      const result = await run({ client, marked })
      await reached(client.query('COMMIT'))
      return result
    } catch (error) {
      await client.query('ROLLBACK').catch(cause => {
        failure = cause
      })
      throw error
    } finally {
      // A connection that can't even roll back is broken.
      if (failure === undefined) client.release()
      else replace(client)
    }
  }

  override locked<T>(sql: string, isShared: boolean, ...values: Argument[]) {
    return this.first<T>(`${sql} FOR ${isShared ? 'KEY SHARE' : 'UPDATE'}`, ...values)
  }

  /**
   * Transactions that wait for each other's marks would never end. So all wait for them in the order of their owners'
   * names: whoever needs an earlier one that isn't free begins again, and takes those that it needs first.
   */
  override async nextMark(owner: string) {
    await this.take([owner])
    return super.nextMark(owner)
  }

  /** Whoever took them one by one might have to begin again for each. */
  override async nextMarks(owners: readonly string[]) {
    await this.take(owners)
    return super.nextMarks(owners)
  }

  private async take(owners: readonly string[]) {
    const marked = this.transaction?.connection.marked
    const others = owners.filter(owner => !marked?.has(owner))
    if (!marked || !others.length) return
    const isInOrder = [...marked].every(earlier => others.every(owner => earlier < owner))
    for (const owner of others) marked.add(owner)
    if (isInOrder) return
    const [isOne, values] = among('owner', others)
    const free = `SELECT owner FROM OwnerClock WHERE ${isOne} FOR UPDATE SKIP LOCKED`
    if ((await this.all(free, values)).length < others.length) throw new OutOfOrder()
  }

  protected async nextNumbers(count: number) {
    const sql = "SELECT nextval('ids') AS number FROM generate_series(1, CAST(? AS INTEGER))"
    return (await this.all<{ number: number }>(sql, count)).map(({ number }) => number)
  }

  protected async lastNumber() {
    return (await this.first<{ number: number }>('SELECT last_value AS number FROM ids'))!.number
  }

  /**
   * After a restore from a backup, devices still have records with later ids. Numbers of the last second stay,
   * since other processes may be giving them out right now.
   */
  private async skipNumbers() {
    const now = Date.now()
    await this.run("SELECT setval('ids', ?) FROM ids WHERE last_value < ?", now, now - 1000)
  }

  protected async broadcast(path: string, text: string) {
    const send = () => this.run('SELECT pg_notify(?, ?)', channel, JSON.stringify([path, text]))
    // Listeners don't notice a gap when only this connection breaks, so it is sent again.
    await send().catch(() => setTimeout(retryMs).then(send))
  }

  override async subscribe(...args: Parameters<Store['subscribe']>) {
    await super.subscribe(...args)
    this.hearing ??= new Promise(resolve => this.hear(resolve).catch(console.error))
    await this.hearing
  }

  /** Listens to the news of all processes on a connection of its own, and opens a new one when it breaks. */
  private async hear(isReady: () => void) {
    const { signal } = this.closing
    for (let isFirst = true; !signal.aborted; ) {
      const client = new pg.Client({
        connectionString: this.url,
        connectionTimeoutMillis: timeoutMs,
        query_timeout: timeoutMs,
      })
      const ended = new Promise<false>(resolve => client.once('end', () => resolve(false)))
      const end = () => void client.end().catch(() => {})
      signal.addEventListener('abort', end)
      client.on('notification', ({ payload = '[]' }) => {
        const [path, text] = JSON.parse(payload) as [string, string]
        this.deliver(path, text)
      })
      // The loop below handles it.
      client.on('error', () => {})
      try {
        await client.connect()
        await client.query(`LISTEN ${channel}`)
        isReady()
        if (!isFirst) this.onGap()
        isFirst = false
        const isTimeToAsk = () => setTimeout(timeoutMs, true, { signal, ref: false })
        while (await Promise.race([ended, isTimeToAsk()])) await client.query('SELECT 1')
        throw new Error('The connection has ended')
      } catch (error) {
        if (!signal.aborted) console.warn(`Lost the connection for live events: ${error}`)
      }
      signal.removeEventListener('abort', end)
      end()
      if (!signal.aborted) await setTimeout(retryMs)
    }
  }

  private async query(
    sql: string,
    values: Argument[],
    rowMode?: 'array',
    pool = this.reading,
  ): Promise<pg.QueryResult> {
    let statement = this.statements.get(sql)
    if (!statement) {
      // A named statement is planned only once.
      statement = { name: `s${this.planned++}`, text: toPostgres(sql) }
      this.statements.set(sql, statement)
    }
    const query = { ...statement, values: values.map(toBound), rowMode }
    const client = this.transaction?.connection.client
    try {
      return await reached(client ? this.receive(query, client) : this.receiveFrom(pool, query))
    } catch (error) {
      // An error of the server only knows the socket that it came from.
      Error.captureStackTrace(error as Error)
      if (isOutdated(error)) {
        if (this.statements.get(sql) === statement) this.statements.delete(sql)
        // A transaction has to begin again.
        if (!this.transaction) return this.query(sql, values, rowMode, pool)
      }
      // For example a number that is too large, which SQLite would accept.
      if (/^(22|54000)/.test(codeOf(error)))
        throw new Refused('impossible', 'A value can not be kept')
      throw error
    }
  }

  private async receiveFrom(pool: pg.Pool, query: pg.QueryConfig) {
    const client = await pool.connect()
    const result = this.receive(query, client)
    result.then(
      () => client.release(),
      () => replace(client),
    )
    return result
  }

  /**
   * Counts each row when it arrives, so that no list fills the memory. After one that is too much, the connection ends,
   * or the server would send the rest.
   */
  private receive(query: pg.QueryConfig, client: pg.PoolClient) {
    const { call } = this
    return new Promise<pg.QueryResult>((resolve, reject) => {
      const sent = new pg.Query(query, (error, result) => (error ? reject(error) : resolve(result)))
      const count = (row: object) => {
        try {
          this.spend(row, call)
        } catch (error) {
          reject(error)
          streamOf(client).destroy()
        }
      }
      // Rows arrive in the context of whoever has opened the connection.
      if (call) sent.on('row', count)
      client.query(sent)
    })
  }
}
