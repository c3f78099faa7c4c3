/*
 * Starts the service before the tests of a file and takes it down after them. The returned
 * functions use data and server, which get their values in beforeAll, so they can be called in
 * tests but not while the tests are being collected.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll } from 'vitest'
import { buildDatabase } from '../../content/packing/database'
import { databasePlans } from '../../src/storage/databases'
import { startServer } from '../http/server'
import { emptyDatabase } from './database'
import { Device } from './device'
import { allDelivered, noticesOf } from './notices'

/** A service with an empty database for all tests of a file. `fillContent` adds the tables of its content. */
export function useService(fillContent?: Parameters<typeof buildDatabase>[0]) {
  const folder = fillContent && mkdtempSync(join(tmpdir(), 'content-'))
  let data: Awaited<ReturnType<typeof emptyDatabase>>
  let server: Awaited<ReturnType<typeof startServer>>
  beforeAll(async () => {
    if (folder) {
      mkdirSync(join(folder, 'content'))
      const file = join(folder, 'content', databasePlans.content.file)
      writeFileSync(file, buildDatabase(fillContent))
    }
    data = await emptyDatabase()
    server = await startServer({ port: 0, database: data.database, appFolder: folder })
  })
  afterAll(async () => {
    // The server closes first, as it may use its database and content until then.
    await server.close()
    data.remove()
    if (folder) rmSync(folder, { recursive: true })
  })
  const guest = () => new Device(server.address)
  return {
    database: () => data.database,
    guest,
    async noticesOf(device: Device) {
      await allDelivered(data.database)
      return noticesOf(device)
    },
    async learner(account: string) {
      const device = guest()
      const user = await device.signUp(account)
      // A device starts with its own id as userId, and enter replaces it only if loginResult is 0.
      // Equal ids therefore mean that the sign-up was refused.
      if (device.userId === device.id)
        throw new Error(`"${account}" can't sign up: ${user?.loginResult}`)
      return device
    },
  }
}
