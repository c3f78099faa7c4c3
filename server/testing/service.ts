import { afterAll, beforeAll } from 'vitest'
import { startServer } from '../http/server'
import { emptyDatabase } from './database'
import { Device } from './device'
import { allTold, noticesOf } from './notices'

/** A service with an empty database for all tests of a file. */
export function useService() {
  let data: Awaited<ReturnType<typeof emptyDatabase>>
  let server: Awaited<ReturnType<typeof startServer>>
  beforeAll(async () => {
    data = await emptyDatabase()
    server = await startServer({ port: 0, database: data.database })
  })
  afterAll(async () => {
    await server.close()
    data.remove()
  })
  const guest = () => new Device(server.address)
  return {
    database: () => data.database,
    guest,
    async noticesOf(device: Device) {
      await allTold(data.database)
      return noticesOf(device)
    },
    async learner(account: string) {
      const device = guest()
      await device.signUp(account)
      return device
    },
  }
}
