/*
 * Sends feedback as a guest to a server of its own, closes it and reads the stored rows directly
 * from the database.
 */
import { expect, test } from 'vitest'
import { requestHeader } from '../../shared/wire/headers'
import { startServer } from '../http/server'
import { openStore } from '../store/open-store'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'

test('what learners write is kept for the administrator, once for each request', async () => {
  const data = await emptyDatabase()
  // Port 0 lets the system pick a free one, so the device has to take the address from the server.
  const server = await startServer({ port: 0, database: data.database, appFolder: 'none' })
  const guest = new Device(server.address)
  const report = {
    userId: guest.id,
    cardId: '7',
    appId,
    title: 'A blot',
    description: 'On <b>the map',
    email: 'a@b.org',
    userName: '',
    platform: 0,
    appName: 'VEK',
  }
  // Both calls carry this value, and so only one row may come of them.
  const repeated = { [requestHeader]: 'a request that was sent twice' }
  await guest.call('sendFeedback', report, repeated)
  await guest.call('sendFeedback', report, repeated)
  await guest.call('sendFeedBackAboutApp', { text: 'Fine', appName: 'VEK', email: 'b@b.org' })
  await server.close()

  const store = openStore(data.database)
  const kept = await store.all('SELECT email, title, text, cardId FROM Feedback ORDER BY email')
  // The second method has no title or card, which leaves NULL in these columns.
  expect(kept).toEqual([
    { email: 'a@b.org', title: 'A blot', text: 'On <b>the map', cardId: '7' },
    { email: 'b@b.org', title: null, text: 'Fine', cardId: null },
  ])
  await store.close()
  data.remove()
})
