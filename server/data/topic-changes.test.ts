import { expect, test } from 'vitest'
import { AppConstants } from '../../shared/basics/constants'
import { newOwnId } from '../../shared/basics/own-ids'
import { Card, Topic } from '../../shared/records'
import { appId } from '../testing/device'
import { useService } from '../testing/service'

const { learner } = useService()
const parentId = AppConstants.myDataRootId

test('topics and cards keep the ids that their device has chosen, and nobody else gets at them', async () => {
  const [ann, eve] = [await learner('ann-writes'), await learner('eve-takes')]
  const { userId } = ann
  const topic = Topic.create({ id: newOwnId(), parentId, appId, userId, name: 'Mine' })
  const card = Card.create({ id: newOwnId(), parentId: topic.id, userId, frontText: 'mine' })
  // In any order, since a request may come later than the next one.
  for (const record of [card, topic]) await ann.call('updateObjects', { records: [record] })

  const later = { userId: eve.userId, lastUpdate: Date.now() + 1000 }
  const ownTopic = Topic.create({ id: newOwnId(), parentId, appId, ...later })
  await eve.call('updateObjects', { records: [ownTopic] })
  const thefts = [
    Topic.copy(topic, later),
    Card.copy(card, { ...later, parentId: ownTopic.id }),
    // An id belongs to whoever has a topic or a card with it.
    Topic.copy(topic, { ...later, id: card.id }),
    Card.copy(card, { ...later, id: topic.id, parentId: ownTopic.id }),
    Card.create({ ...later, id: newOwnId(), parentId: topic.id }),
    Card.create({ ...later, id: newOwnId(), parentId: card.id }),
    // Of a device on which somebody else has signed in since.
    Card.create({ ...later, userId, id: newOwnId(), parentId: ownTopic.id }),
  ]
  for (const record of thefts) {
    await expect(eve.call('updateObjects', { records: [record] })).rejects.toMatchObject({
      code: 403,
    })
  }
  const asked = { ownerId: userId, parentId, since: -1 }
  expect(await ann.call('getTopics', asked)).toMatchObject([{ id: topic.id, name: 'Mine' }])
  const cards = await ann.call('getCards', { parentId: topic.id, since: -1, limit: -1 })
  expect(cards).toMatchObject([{ id: card.id, frontText: 'mine' }])
})

test('of two learners who choose the same id at the same time, one has it', async () => {
  const both = [await learner('first-ann'), await learner('first-bob')]
  for (let round = 0; round < 10; round++) {
    const id = newOwnId()
    await Promise.allSettled(
      both.map(device =>
        device.call('updateObjects', {
          records: [Topic.create({ id, parentId, userId: device.userId, name: device.id })],
        }),
      ),
    )
    const found = await Promise.all(both.map(device => device.call('getTopicByIds', { ids: [id] })))
    expect(found.map(topics => topics.length).sort()).toEqual([0, 1])
    const [topic] = found.flat()
    expect(topic?.name).toBe(both.find(({ userId }) => userId === topic?.userId)?.id)
  }
})
