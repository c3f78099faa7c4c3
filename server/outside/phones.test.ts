/*
 * Tests notices from the call that causes them to the message at the push service, with a running
 * server, a database and a push service for testing that records what it gets. All tests share
 * these three, so each signs up learners under names of its own. expectSent compares the recorded
 * messages and then empties the record, so a test has to await its messages before the next one
 * starts. The last test instead reads the two files that tie the phone apps to the service.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { newUserSetting } from '../../shared/learning/settings'
import { DeviceInfo, Discussion } from '../../shared/records'
import type { Id } from '../../shared/records/fields'
import { startServer } from '../http/server'
import { openStore } from '../store/open-store'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'
import { allDelivered, noticesOf } from '../testing/notices'
import { startPushService } from '../testing/push-service'

let data: Awaited<ReturnType<typeof emptyDatabase>>
let push: Awaited<ReturnType<typeof startPushService>>
let server: Awaited<ReturnType<typeof startServer>>

beforeAll(async () => {
  data = await emptyDatabase()
  push = await startPushService()
  // The last test finds these values again in the files under .well-known.
  const apps = { certificates: ['AB:CD'], team: 'TEAM' }
  // Port 0 lets the system choose a free one; devices take the real one from server.address.
  server = await startServer({ port: 0, database: data.database, apps, push: push.settings })
})
afterAll(async () => {
  // The server goes first, as it still uses the other two.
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
  // The user name differs from the token, so the `slow:` before an expected message stands for the
  // phone, not for the learner.
  await device.signUp(`${pushToken}-phone`)
  await register(device, pushToken)
  return device
}

const befriend = (from: Device, to: Device) =>
  from.call('addFriends', { userId: from.userId, friendId: to.userId })

/**
 * The parent may be a card or a conversation: the same call writes comments and chat messages.
 */
const write = (device: Device, parentId: Id, content: string) =>
  device.call('insert', {
    discussion: Discussion.create({ appId, parentId, content, type: 2, userId: device.userId }),
  })

const card = '4600000000000101'

/** Waits until phones have got just these. */
async function expectSent(...messages: string[]) {
  // Sorting makes the order of arrival irrelevant, but callers must list their messages sorted. An
  // additional message fails the comparison as well as a missing one.
  const check = () => expect(push.sent.toSorted()).toEqual(messages)
  await vi.waitFor(check, 30_000)
  // Emptied in place, since the push service goes on adding to this same array.
  push.sent.length = 0
}

test('notices reach phones, and no trouble with the push service holds anybody up', async () => {
  const sender = new Device(server.address)
  await sender.signUp('sender')
  const slow = await learnerWith('slow')
  const busy = await learnerWith('busy')
  const removed = await learnerWith('removed')
  const quick = await learnerWith('quick')
  for (const receiver of [slow, busy, removed, quick]) await befriend(sender, receiver)
  const said = 'sender would like to be your friend'
  // The message for `slow` is still held back here, so the others must not wait for it. Nothing is
  // expected for `removed`, now or later.
  await expectSent(`busy: ${said}`, `quick: ${said}`)
  push.endSlowness()
  await expectSent(`slow: ${said}`)
  // One sign-in serves all these messages, because Push shares the promise of its token among
  // sends that run at once.
  expect(push.signIns).toEqual(['study@example.org'])

  // What the push service calls dead is not tried again.
  await befriend(quick, removed)
  // The sender never registered a phone, so this request adds no message to those expected below.
  await befriend(quick, sender)
  await write(quick, card, 'Why?')
  await write(sender, card, 'Because')
  await expectSent('quick: sender just commented on a question that you are following')
  // The first dead answer made Push delete the token, so the second friend request found no phone
  // to ask.
  expect(push.asked.filter(token => token === 'removed')).toHaveLength(1)
})

test('a stranger rings a phone once until its learner has looked', async () => {
  const stranger = new Device(server.address)
  await stranger.signUp('stranger')
  const calm = await learnerWith('calm')
  // The card of the first test won't do: its learners follow it and could get messages too.
  const card = '4600000000000102'
  await write(calm, card, 'How?')
  await befriend(stranger, calm)
  const { userId } = stranger
  const names = { userName: '', otherName: '' }
  const chat = await stranger.call('getConversation', { userId, otherId: calm.userId, ...names })
  // Two chat messages and two comments follow the friend request, yet only that request may ring.
  for (const place of [chat!.id!, card, chat!.id!, card]) await write(stranger, place, 'Hello?')
  await expectSent('calm: stranger would like to be your friend')
  await allDelivered(data.database)
  const told = await noticesOf(calm)
  // The silent notices are still listed, one for each kind of event although two were written,
  // with the friend request, the oldest, last.
  expect(told.map(({ content }) => content.event)).toEqual(['comment', 'message', 'friend'])

  // This counts as having looked, so the next message rings again.
  await calm.call('setMessageStatus', { ids: told.map(({ id }) => id!), status: 1 })
  await write(stranger, chat!.id!, 'Hello!')
  await expectSent('calm: stranger just sent you a message')
})

test('whoever has the app open but does not look hears of a later message too', async () => {
  const writer = new Device(server.address)
  await writer.signUp('writer')
  const away = await learnerWith('away')
  await befriend(away, writer)
  const asked = { userId: writer.userId, otherId: away.userId, userName: '', otherName: '' }
  const chat = await writer.call('getConversation', asked)
  await write(writer, chat!.id!, 'Hello?')
  await expectSent('away: writer just sent you a message')
  const store = openStore(data.database)
  // The next one comes later than a burst would.
  await store.run('UPDATE Notice SET sendTime = 1 WHERE receiverId = ?', away.userId)
  // The page counts as open for 60 seconds, longer than the 30 that expectSent waits, so the
  // message can't come merely because this ran out.
  const until = Date.now() + 60_000
  await store.put('Presence', { stream: 'open page', userId: away.userId, until })
  await store.close()
  await write(writer, chat!.id!, 'Are you there?')
  await expectSent('away: writer just sent you a message')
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
  // The same token now belongs to another learner. Both get a friend request below, but the phone
  // may ring only for the new one.
  await register(next, 'shared')
  const setting = { ...newUserSetting(quiet.userId, false), pushSetting: 1, lastUpdate: Date.now() }
  await quiet.call('updateUserSetting', { records: [setting] })
  // Push looks up tokens through a join with Session, so a learner who has logged out has none.
  await out.call('logOut', { session: out.session, userId: out.userId })
  push.asked.length = 0
  for (const receiver of [shared, quiet, out, next]) await befriend(sender, receiver)
  const said = 'another-sender would like to be your friend'
  await expectSent(`quiet: ${said}`, `shared: ${said}`)
  // `asked` also holds tokens whose sending failed, so this proves that nothing was even tried for
  // `out`.
  expect([...push.asked].sort()).toEqual(['quiet', 'shared'])
})

test('phones learn which apps open links to the service', async () => {
  const ask = async (name: string) => {
    const response = await fetch(`${server.address}/.well-known/${name}`)
    return [response.headers.get('Content-Type'), await response.json()]
  }
  // Only the beginning is compared, so a charset may follow.
  const json = expect.stringMatching('^application/json')
  const target = { package_name: 'com.tavrin.vek', sha256_cert_fingerprints: ['AB:CD'] }
  expect(await ask('assetlinks.json')).toMatchObject([json, [{ target }]])
  const details = [{ appIDs: ['TEAM.com.tavrin.vek'], components: [{ '?': 'question*' }] }]
  expect(await ask('apple-app-site-association')).toMatchObject([json, { applinks: { details } }])
})
