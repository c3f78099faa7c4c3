import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { newUserSetting } from '../../src/model/learning/settings'
import { DeviceInfo, Discussion, MessageInfo } from '../../src/model/records'
import { startServer } from '../http/server'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'
import { startPushService } from '../testing/push-service'

let data: Awaited<ReturnType<typeof emptyDatabase>>
let push: Awaited<ReturnType<typeof startPushService>>
let server: Awaited<ReturnType<typeof startServer>>

beforeAll(async () => {
  data = await emptyDatabase()
  push = await startPushService()
  const apps = { certificates: ['AB:CD'], team: 'TEAM' }
  server = await startServer({ port: 0, database: data.database, apps, push: push.settings })
})
afterAll(async () => {
  await server.close()
  await push.close()
  data.remove()
})

const register = (device: Device, pushToken: string) =>
  device.call('updateDeviceInfo', {
    device: DeviceInfo.create({ deviceId: device.id, pushToken, userId: device.userId }),
  })

/** Somebody whose phone has this token. */
async function learnerWith(pushToken: string) {
  const device = new Device(server.address)
  await device.signUp(`${pushToken}-phone`)
  await register(device, pushToken)
  return device
}

let time = 0
const overtake = (from: Device, to: Device) => {
  const notice = { senderId: from.userId, receiverId: to.userId, appId, sendTime: ++time }
  const content = JSON.stringify({ type: 'friend_activity' })
  return from.call('updateObjects', { records: [MessageInfo.create({ ...notice, content })] })
}

/** Waits until phones have got just these. */
async function expectSent(...messages: string[]) {
  const check = () => expect(push.sent.toSorted()).toEqual(messages)
  await vi.waitFor(check, 30_000)
  push.sent.length = 0
}

test('notices reach phones, and no trouble with the push service holds anybody up', async () => {
  const sender = new Device(server.address)
  await sender.signUp('sender')
  const slow = await learnerWith('slow')
  const busy = await learnerWith('busy')
  const removed = await learnerWith('removed')
  const quick = await learnerWith('quick')
  for (const receiver of [slow, busy, removed, quick]) await overtake(sender, receiver)
  await expectSent('busy: sender has passed you', 'quick: sender has passed you')
  push.endSlowness()
  await expectSent('slow: sender has passed you')
  expect(push.signIns).toEqual(['study@example.org'])

  // What the push service calls dead is not tried again.
  await overtake(sender, removed)
  const card = '4600000000000101'
  const write = (device: Device, content: string) =>
    device.call('insert', {
      discussion: Discussion.create({
        appId,
        parentId: card,
        content,
        type: 2,
        userId: device.userId,
      }),
    })
  await write(quick, 'Why?')
  await write(sender, 'Because')
  await expectSent('quick: sender just commented on a question that you are following')
  expect(push.asked.filter(token => token === 'removed')).toHaveLength(1)
})

test('a phone hears only what concerns who uses it, also without daily reminders', async () => {
  const sender = new Device(server.address)
  await sender.signUp('another-sender')
  const [shared, quiet, out] = [
    await learnerWith('shared'),
    await learnerWith('quiet'),
    await learnerWith('out'),
  ]
  const next = new Device(server.address)
  await next.signUp('next-learner')
  await register(next, 'shared')
  const setting = { ...newUserSetting(quiet.userId, false), pushSetting: 1, lastUpdate: Date.now() }
  await quiet.call('updateUserSetting', { records: [setting] })
  await out.call('logOut', { session: out.session, userId: out.userId })
  push.asked.length = 0
  for (const receiver of [shared, quiet, out, next]) await overtake(sender, receiver)
  const said = 'another-sender has passed you'
  await expectSent(`quiet: ${said}`, `shared: ${said}`)
  expect([...push.asked].sort()).toEqual(['quiet', 'shared'])
})

test('phones learn which apps open links to the service', async () => {
  const ask = async (name: string) => {
    const response = await fetch(`${server.address}/.well-known/${name}`)
    return [response.headers.get('Content-Type'), await response.json()]
  }
  const json = expect.stringMatching('^application/json')
  const target = { package_name: 'com.tavrin.vek', sha256_cert_fingerprints: ['AB:CD'] }
  expect(await ask('assetlinks.json')).toMatchObject([json, [{ target }]])
  const details = [{ appIDs: ['TEAM.com.tavrin.vek'], components: [{ '?': 'question*' }] }]
  expect(await ask('apple-app-site-association')).toMatchObject([json, { applinks: { details } }])
})
