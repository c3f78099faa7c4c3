import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { appId, Device } from '../server/testing/device'
import { Card, CardUserStatistic, UserInfo } from '../src/model/records'
import { writeRequest } from '../src/model/wire/wire'
import type { Bench, Row } from './bench'
import { startService } from './start-service'

/** The maximum number of ids that the service accepts at once. */
const ids = Array.from({ length: 3000 }, (_, index) => String(4_600_000_000_000_000 + index))
const atOnce = 100
const seconds = 5

/** The most expensive requests. They are created in advance, so that this isn't measured. */
const greeds: Record<string, (device: Device) => string> = {
  'new passwords': ({ userId: id }) =>
    writeRequest('/', 'updateUserInfor', {
      user: UserInfo.create({ id, password: 'another one' }),
      fromEditor: true,
    }),
  'all cards by their ids': () =>
    writeRequest('/', 'getSpecificCardsById', { ids, missingIds: ids, since: -1 }),
  'cards of all topics': () =>
    writeRequest('/', 'getCardsOfParents', {
      parentIds: ids,
      since: new Map(ids.map(id => [id, -1])),
      limit: -1,
    }),
  'much progress': device =>
    writeRequest('/', 'updateCardProgress', {
      records: ids.map(id => device.progress(id, { history: new Array(30).fill(1) })),
    }),
  'many counted answers': ({ userId }) => {
    const correctIds = new Map([['0', ids]])
    const counted = CardUserStatistic.create({ userId, appId, topicId: '7', correctIds })
    return writeRequest('/', 'updateCardUserStatistics', { counted: new Array(30).fill(counted) })
  },
  'long cards': () =>
    writeRequest('/', 'addNewCardServer', {
      card: Card.create({ frontText: 'x'.repeat(3_900_000), parentId: '-100' }),
    }),
}

/** The longest time that others have to wait while one client sends as many requests as it can. */
export const greedy: Bench = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'greedy-'))
  const rows: Row[] = []
  try {
    for (const [name, greed] of Object.entries(greeds)) {
      const service = await startService('ours', join(folder, `${rows.length}.sqlite`))
      const [greedy, calm] = [new Device(service.address), new Device(service.address)]
      await greedy.signUp('greedy-greta')
      await calm.signUp('calm-carl')
      const ours = await longestWait(greedy, calm, greed(greedy))
      rows.push({ name: `longest wait beside ${atOnce} × ${name}`, ours, aim: 1, unit: 's' })
      service.child.kill()
    }
  } finally {
    rmSync(folder, { recursive: true })
  }
  return rows
}

async function longestWait(greedy: Device, calm: Device, request: string) {
  const end = Date.now() + seconds * 1000
  const greeds = Array.from({ length: atOnce }, async () => {
    // Refused requests are read too, since they also cost time.
    while (Date.now() < end) await (await greedy.post(request)).arrayBuffer()
  })
  let longest = 0
  await setTimeout(500)
  while (Date.now() < end) {
    const start = performance.now()
    await calm.call('updateCardProgress', { records: [calm.progress('7')] })
    await fetch(`${calm.address}/tavrin/alive`)
    longest = Math.max(longest, performance.now() - start)
  }
  await Promise.race([Promise.all(greeds), setTimeout(20_000)])
  return longest / 1000
}
