/*
 * Sends a service large or repetitive requests, or many at once, and checks that it refuses them
 * or goes on working for others. The service and its learners come from useService, and each test
 * uses learners of other names. Most requests go through a device's call, which rejects with the
 * code of a refusal.
 */
import { setTimeout } from 'node:timers/promises'
import { expect, inject, test } from 'vitest'
import { Card, CardUserStatistic, MyCardData, UserInfo } from '../src/model/records'
import { refusals } from '../src/model/wire/refusals'
import { writeRequest } from '../src/model/wire/wire'
import { openStore } from './open-store'
import { appId, type Device } from './testing/device'
import { useService } from './testing/service'

const { database, guest, learner } = useService()

const impossible = expect.objectContaining({ code: refusals.impossible })

test('a short request that repeats itself fills no disk and keeps nobody waiting', async () => {
  const device = await learner('ann-smith')
  const { userId } = device
  const long = Card.create({ frontText: 'x'.repeat(100_000), parentId: '7' })
  // Each entry is the same card object, so this takes little memory here, but written out the
  // texts come to 1000 × 100,000 = 100 million characters.
  const cards = new Map(Array.from({ length: 1000 }, (_, index) => [String(index), long]))
  await expect(device.call('addNewCardServers', { cards })).rejects.toEqual(impossible)

  const ids = Array.from({ length: 20_000 }, (_, index) => String(index))
  const counts = { userId, appId, topicId: '7', correctIds: new Map([['0', ids]]) }
  // The same 20,000 ids 1000 times over, which makes 20 million ids once they are unpacked.
  const counted = new Array(1000).fill(CardUserStatistic.create(counts))
  await expect(device.call('updateCardUserStatistics', { counted })).rejects.toEqual(impossible)
})

test('new passwords are counted as sign-ins are, and long lists and requests of guests refused', async () => {
  const device = await learner('dora-dean')
  const { userId: id } = device
  const change = (password: string) =>
    device.call('updateUserInfor', { user: UserInfo.create({ id, password }), fromEditor: true })
  // All 12 are sent at once, so counting must not depend on one ending before the next begins. Ten
  // succeed and two are refused.
  const changes = await Promise.allSettled(Array.from({ length: 12 }, (_, n) => change(`no. ${n}`)))
  const tooMany = expect.objectContaining({ code: refusals.tooManyAttempts })
  const failures = changes.flatMap(each => (each.status === 'rejected' ? [each.reason] : []))
  expect(failures).toEqual([tooMany, tooMany])

  const ids = Array.from({ length: 3001 }, (_, index) => String(index))
  await expect(device.call('getCardStatistics', { cardIds: ids })).rejects.toEqual(impossible)
  const long = guest().call('getTopicrogress', { ids: ['x'.repeat(4_000_000)] })
  await expect(long).rejects.toEqual(impossible)
})

test.runIf(inject('postgres'))('changes that wait take the database from nobody else', async () => {
  const [busy, other] = [await learner('busy-bee'), await learner('calm-carl')]
  const store = openStore(database())
  const change = (device: Device) =>
    device.call('updateCardProgress', { records: [device.progress('7')] })
  const changes = await store.write(async () => {
    // Until this ends, nobody else changes what this learner has.
    await store.nextMark(busy.userId)
    // These must not be awaited in here: they wait for this write to end, which would then wait
    // for them.
    const waiting = Array.from({ length: 30 }, () => change(busy))
    // Gives the 30 requests time to arrive and queue up before the other learner's change is sent.
    await setTimeout(500)
    // The write ends only after this change. If the waiting ones held everything that the service
    // needs to reach the database, the test would hang here.
    await change(other)
    return { waiting }
  })
  await Promise.all(changes.waiting)
  await store.close()
})

test('an id that no index can hold is refused, or kept', async () => {
  const device = await learner('bob-brown')
  const { userId } = device
  // 500 × 36 = 18,000 characters. They are random, since a repeated text could be compressed until
  // it fits.
  const id = Array.from({ length: 500 }, () => crypto.randomUUID()).join('')
  const records = [MyCardData.create({ id, userId })]
  // Only the status is looked at, so the test passes whether or not the record was kept.
  const { status } = await device.post(writeRequest('/', 'updateMyCardData', { records }))
  expect(status).toBe(200)
})
