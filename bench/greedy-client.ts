import { setTimeout } from 'node:timers/promises'
import { appId, Device } from '../server/testing/device'
import { Card, CardUserStatistic, UserInfo } from '../shared/records'
import { writeRequest } from '../shared/wire/wire'

// Sends one kind of expensive request as often as it can: greedy-client.ts <kind> <address of the service>

/** The maximum number of ids that the service accepts at once. Of records, it accepts 1000. */
const ids = Array.from({ length: 3000 }, (_, index) => String(4_600_000_000_000_000 + index))
/** One person can open several accounts. */
const accounts = 10
const atOnce = 10
const seconds = 5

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
      records: ids.slice(0, 1000).map(id => {
        const now = Date.now()
        const answerTimes = Array.from({ length: 30 }, (_, at) => now - 30 + at)
        return device.progress(id, { history: new Array(30).fill(1), answerTimes })
      }),
    }),
  'many counted answers': ({ userId }) => {
    const correctIds = new Map([['0', ids]])
    const counted = CardUserStatistic.create({ userId, appId, topicId: '7', correctIds })
    return writeRequest('/', 'updateCardUserStatistics', { counted: new Array(30).fill(counted) })
  },
  'long cards': () =>
    writeRequest('/', 'addNewCardServer', {
      card: Card.create({ frontText: 'x'.repeat(1_900_000), parentId: '-100' }),
    }),
}

/** The kinds of request, for whoever starts this program. */
export const kinds = Object.keys(greeds)

const [kind = '', address = ''] = process.argv.slice(2)
const greed = greeds[kind]
if (greed && process.send) {
  const requests = await Promise.all(
    Array.from({ length: accounts }, async (_, index) => {
      const device = new Device(address)
      await device.signUp(`greedy-${index}`)
      // Created in advance, so that this takes no time later.
      return { device, body: greed(device) }
    }),
  )
  process.send('ready')
  const end = Date.now() + seconds * 1000
  let answers = 0
  const sending = requests.flatMap(({ device, body }) =>
    Array.from({ length: atOnce }, async () => {
      while (Date.now() < end) {
        try {
          const answer = await device.post(body)
          // Refused requests are read too, since they also cost time.
          await answer.arrayBuffer()
          answers++
        } catch {} // Where too much is on its way, the service closes connections.
      }
    }),
  )
  await Promise.race([Promise.all(sending), setTimeout(seconds * 1000)])
  process.send(answers)
  process.disconnect()
  process.exit()
}
