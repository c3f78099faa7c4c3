/*
 * Starts a server on an empty database before each test and removes both afterwards. Backup and
 * restoring stop the server, copy the whole database and start it again. A backup must come before
 * the first restoring.
 */
import { copyFileSync } from 'node:fs'
import pg from 'pg'
import { afterEach, beforeEach, inject } from 'vitest'
import { startServer } from '../../../server/http/server'
import { emptyDatabase } from '../../../server/testing/database'

/** A service for each test, whose database can be restored from a backup. */
export function useRestorableService() {
  let server: Awaited<ReturnType<typeof startServer>>
  let database: string
  let remove = () => {}

  const start = async (port = 0) => {
    server = await startServer({ port, database, appFolder: '/nowhere' })
  }
  /** While the service is away, nobody uses the databases. */
  const away = async (work: () => unknown) => {
    await server.close()
    await work()
    // The old port is used again, so devices that were given the address still reach the service.
    await start(Number(new URL(server.address).port))
  }
  beforeEach(async () => {
    ;({ database, remove } = await emptyDatabase())
    await start()
  })
  afterEach(async () => {
    await server.close()
    remove()
  })
  return {
    address: () => server.address,
    database: () => database,
    backUp: () => away(() => copy(database, `${database}_copy`)),
    restore: () => away(() => copy(`${database}_copy`, database)),
  }
}

async function copy(from: string, to: string) {
  const postgres = inject('postgres')
  // Without PostgreSQL, the database is a file, and copying overwrites an earlier copy.
  if (!postgres) return copyFileSync(from, to)
  const nameOf = (address: string) => new URL(address).pathname.slice(1)
  const client = new pg.Client(postgres)
  await client.connect()
  await client.query(`DROP DATABASE IF EXISTS ${nameOf(to)}`)
  // PostgreSQL refuses to copy a template that others are connected to, so the server must be
  // closed by now.
  await client.query(`CREATE DATABASE ${nameOf(to)} TEMPLATE ${nameOf(from)}`)
  await client.end()
}
