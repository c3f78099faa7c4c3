/*
 * Checks through service calls what may become a parent. The first test tries ids that don't exist
 * yet, the second one circles of comments and topics, which must neither keep a call from ending
 * nor be created by an update.
 */
import { expect, test } from 'vitest'
import { Card, Discussion, Topic } from '../../shared/records'
import { refusals } from '../../shared/wire/refusals'
import { openStore } from '../store/open-store'
import { appId, type Device } from '../testing/device'
import { useService } from '../testing/service'

const { database, learner } = useService()

const impossible = expect.objectContaining({ code: refusals.impossible })
/**
 * Ids are decimal strings that may exceed what a number holds exactly, hence BigInt: next('71', 2)
 * is '73'.
 */
const next = (id: string | undefined, steps = 1) => String(BigInt(id!) + BigInt(steps))

const comment = (device: Device, parentId: string) =>
  Discussion.create({ appId, parentId, content: 'x', type: 2, userId: device.userId })

const write = async (device: Device, parentId: string) =>
  (await device.call('insert', { discussion: comment(device, parentId) }))!

test('nothing can be written below an id that somebody may get later', async () => {
  const eve = await learner('eve-evans')
  const last = await write(eve, appId)
  // If the last id were 71, this would try 72 to 75. Comments, cards and topics are each added by
  // a call of their own, so each needs its own check.
  for (let steps = 1; steps < 5; steps++) {
    const parentId = next(last, steps)
    await expect(write(eve, parentId)).rejects.toEqual(impossible)
    const card = Card.create({ parentId, frontText: 'planted' })
    await expect(eve.call('addNewCardServer', { card })).rejects.toEqual(impossible)
    const topic = Topic.create({ parentId, name: 'planted' })
    await expect(eve.call('addNewTopicServer', { topic })).rejects.toEqual(impossible)
  }
})

test('comments and topics that lie below themselves stop nobody', async () => {
  const device = await learner('circle-carl')
  const store = openStore(database())
  const row = { appId, userId: device.userId, type: 0, content: 'x', image: '', createdTime: 1 }
  // 71 is its own parent, and 72 and 73 are each other's. Going up from 72 leads to 73, 72, 73 and
  // so on, which pathUp cuts after mostLevels steps.
  for (const [id, parentId] of [
    ['71', '71'],
    ['72', '73'],
    ['73', '72'],
  ] as const) {
    await store.put('Discussion', { ...row, id, parentId })
  }
  await store.close()
  for (const id of ['71', '72']) {
    const discussion = Discussion.create({ id, userId: device.userId })
    // A like still gets its answer inside a circle, while a new comment there is refused.
    expect(await device.call('like', { discussion })).toEqual([device.userId])
    await expect(write(device, id)).rejects.toEqual(impossible)
  }

  const add = async (parentId: string) =>
    (await device.call('addNewTopicServer', { topic: Topic.create({ parentId, appId }) }))!
  const upper = await add('-100')
  const lower = await add(upper.id!)
  // First upper would become its own parent, then the child of its own child.
  for (const { id: parentId } of [upper, lower]) {
    const records = [{ ...upper, parentId, lastUpdate: Date.now() + 1 }]
    await expect(device.call('updateObjects', { records })).rejects.toEqual(impossible)
  }
})
