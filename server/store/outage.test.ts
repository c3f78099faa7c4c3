/*
 * Breaks connections of a real PostgreSQL from outside, through a separate client, and checks what
 * callers notice meanwhile and that the same store or server works again afterwards without a
 * restart. It runs only where the test setup provides a PostgreSQL.
 */
import { setTimeout } from 'node:timers/promises'
import pg from 'pg'
import { expect, inject, test, vi } from 'vitest'
import { Unavailable } from '../basics/refused'
import { startServer } from '../http/server'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'
import { openStore } from './open-store'

const onPostgres = test.runIf(inject('postgres'))

const nameOf = (database: string) => /study_\w+/.exec(database)![0]

/** Ends connections of this database that run or last ran such a statement, and tells how many. */
async function cut(database: string, statement: string) {
  const client = new pg.Client({ connectionString: inject('postgres') })
  await client.connect()
  const { rowCount } = await client.query(
    `SELECT pg_terminate_backend(pid) FROM pg_stat_activity
      WHERE datname = $1 AND pid <> pg_backend_pid() AND query LIKE $2`,
    [nameOf(database), statement],
  )
  await client.end()
  return rowCount
}

onPostgres('a database that goes away ends no process, and is found again', async () => {
  const data = await emptyDatabase()
  const store = openStore(data.database)
  await store.define('CREATE TABLE Thing(id TEXT)')
  const onGap = vi.spyOn(store, 'onGap')
  const ending = new AbortController()
  const heard: string[] = []
  await store.subscribe('news', text => heard.push(text), ending.signal)

  const broken = store.write(async () => {
    await store.run("INSERT INTO Thing VALUES('half')")
    // The insert is answered by now, but its text remains the last query of the idle connection,
    // which is how the pattern finds it.
    expect(await cut(data.database, '%half%')).toBe(1)
    // The connection breaks while the transaction has nothing to ask.
    await setTimeout(200)
    await store.run("INSERT INTO Thing VALUES('other half')")
  })
  // `Unavailable` doesn't count as a conflict, so `write` passes it on instead of trying again,
  // and the first row is gone with its transaction.
  await expect(broken).rejects.toThrow(Unavailable)
  expect(await store.all('SELECT * FROM Thing')).toEqual([])

  // The listening connection sends its first `SELECT 1` after 30 seconds, so until then `LISTEN`
  // is its last statement.
  expect(await cut(data.database, 'LISTEN%')).toBe(1)
  // The listener reconnects after a second and calls `onGap` once it listens again. News published
  // before that would be lost, so the test waits.
  await vi.waitFor(() => expect(onGap).toHaveBeenCalled(), { timeout: 10_000 })
  store.publish('news', 'again')
  await vi.waitFor(() => expect(heard).toEqual(['again']))
  ending.abort()
  await store.close()
})

onPostgres('while the database is away, whoever calls is asked to try again', async () => {
  const data = await emptyDatabase()
  const server = await startServer({ port: 0, database: data.database })
  const device = new Device(server.address)
  await device.signUp('ann-smith')
  const name = nameOf(data.database)
  const client = new pg.Client({ connectionString: inject('postgres') })
  await client.connect()
  // New connections are refused before the old ones are cut, or the pools could reconnect in
  // between.
  await client.query(`ALTER DATABASE ${name} ALLOW_CONNECTIONS false`)
  await cut(data.database, '%')
  const asked = { userId: device.userId, appId }
  const { status } = await device.post('')
  expect(status).toBe(503)
  const statusOf = async (path: string) => (await fetch(`${server.address}/tavrin/${path}`)).status
  // `alive` answers without the database, while `health` depends on it.
  expect([await statusOf('alive'), await statusOf('health')]).toEqual([204, 503])
  await client.query(`ALTER DATABASE ${name} ALLOW_CONNECTIONS true`)
  await client.end()
  expect(await device.call('getUserInfoForDevice', asked)).toBeDefined()
  expect(await statusOf('health')).toBe(204)
  await server.close()
})
