/*
 * Devices of several learners write topics and cards to a test service, and the tests check who
 * owns an id, what an administrator can approve and who gets to read the result. Permissions, and
 * once a clock, are set straight in the database before the devices go on. Publishing ends in
 * approveTopic, which is sent the topic as the administrator has it and answers 1 when it went
 * through and 0 when not.
 */
import { expect, test } from 'vitest'
import { AppConstants } from '../../shared/basics/constants'
import { newOwnId } from '../../shared/basics/own-ids'
import { Card, Topic } from '../../shared/records'
import { TopicStatus, TopicType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { openStore } from '../store/open-store'
import { appId, type Device } from '../testing/device'
import { useService } from '../testing/service'

const { database, learner } = useService()
const parentId = AppConstants.myDataRootId

test('topics and cards keep the ids that their device has chosen, and nobody else gets at them', async () => {
  const [ann, eve] = [await learner('ann-writes'), await learner('eve-takes')]
  const { userId } = ann
  const topic = Topic.create({ id: newOwnId(), parentId, appId, userId, name: 'Mine' })
  const card = Card.create({ id: newOwnId(), parentId: topic.id, userId, frontText: 'mine' })
  // In any order, since a request may come later than the next one.
  for (const record of [card, topic]) await ann.call('updateObjects', { records: [record] })

  // A second ahead, so that these writes aren't turned down merely for being older than Ann's.
  const later = { userId: eve.userId, lastUpdate: Date.now() + 1000 }
  const ownTopic = Topic.create({ id: newOwnId(), parentId, appId, ...later })
  // Eve's own topic has to be there first, so that a card put below it is refused for its id or
  // its user and not for a missing parent.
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
  // One request each, so that no record hides behind the refusal of another.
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
    // Both requests are under way together and one of them may be rejected, so allSettled() waits
    // for both before anything is read.
    await Promise.allSettled(
      both.map(device =>
        device.call('updateObjects', {
          records: [Topic.create({ id, parentId, userId: device.userId, name: device.id })],
        }),
      ),
    )
    const found = await Promise.all(both.map(device => device.call('getTopicByIds', { ids: [id] })))
    // One of the two finds the id and the other gets an empty list. The name holds the id of the
    // sending device, so the check below shows that owner and content come from the same request.
    expect(found.map(topics => topics.length).sort()).toEqual([0, 1])
    const [topic] = found.flat()
    expect(topic?.name).toBe(both.find(({ userId }) => userId === topic?.userId)?.id)
  }
})

test('what was changed since an administrator has read it is not published', async () => {
  const [author, admin] = [await learner('wily-will'), await learner('admin-anna')]
  const store = openStore(database())
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", admin.userId)
  await store.close()
  const { userId } = author
  // A text, and a set of cards.
  for (const type of [7, 4]) {
    const more = { appId, parentId, type, status: 3, importedId: '21' }
    const topic = await author.call('updateTopic', {
      topic: Topic.create({ ...more, name: 'A walk', userId, userName: 'Headmaster Smith' }),
      card: Card.create({ frontText: 'Nice' }),
    })
    const read = async () => {
      const [found] = await admin.call('getTopicByIds', { ids: [topic!.id!] })
      const cards = await admin.call('getCards', { parentId: topic!.id, since: -1, limit: -1 })
      return { ...found!, cards }
    }
    const approve = (read: Topic) =>
      admin.call('approveTopic', { userId: admin.userId, topic: { ...read, parentId: '21' } })
    const before = await read()
    const { cards, ...unopened } = before
    const frontText = 'You idiot'
    const insult = Card.copy(cards[0]!, { frontText, lastUpdate: Date.now() + 1000 })
    await author.call('updateObjects', { records: [insult] })
    // Three ways to be out of date give 0: the cards from before the insult, no cards at all, and
    // the present cards with a wrong lastUpdate. The topic and cards as read anew give 1.
    expect(await approve(before)).toBe(0)
    expect(await approve({ ...unopened, cards: [] })).toBe(0)
    const now = await read()
    expect(await approve({ ...now, lastUpdate: 7 })).toBe(0)
    expect(await approve(now)).toBe(1)
  }
  // Two approvals but one result: of the text and the set, one is listed in the folder, under the
  // name of the author's account instead of the name that was sent.
  const published = { ownerId: undefined, parentId: '21', since: -1 }
  expect(await admin.call('getTopics', published)).toMatchObject([{ userName: 'wily-will' }])
})

test('what is published after the clock was set back reaches all who have read something later', async () => {
  const [ann, bob, admin] = [
    await learner('ann-ahead'),
    await learner('bob-behind'),
    await learner('admin-adam'),
  ]
  const store = openStore(database())
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", admin.userId)
  const publish = async (author: Device) => {
    const more = { appId, parentId, type: 7, status: 3, importedId: '31', userId: author.userId }
    const topic = await author.call('updateTopic', {
      topic: Topic.create({ ...more, name: 'A walk' }),
      card: Card.create({ frontText: 'Nice' }),
    })
    const approved = { userId: admin.userId, topic: { ...topic!, parentId: '31' } }
    expect(await admin.call('approveTopic', approved)).toBe(1)
  }
  const read = (since: number) =>
    admin.call('getTopics', { ownerId: undefined, parentId: '31', since })
  // Ann's clock is put an hour ahead. If Ann's text were stamped 13:00 and Bob's, published after
  // it, 12:00, whoever had read up to 13:00 would not be given Bob's.
  const hour = Date.now() + 3_600_000
  await store.run('UPDATE OwnerClock SET mark = ? WHERE owner = ?', hour, ann.userId)
  await store.close()
  await publish(ann)
  const [first] = await read(-1)
  await publish(bob)
  expect(await read(Number(first!.lastUpdate))).toMatchObject([{ userName: 'bob-behind' }])
})

test('what was public before a restore waits for approval again, however often its author sends it', async () => {
  const [author, admin] = [await learner('ann-returns'), await learner('admin-alex')]
  const store = openStore(database())
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", admin.userId)
  await store.close()
  const { userId } = author
  const notebook = '41'
  const own = { appId, userId, lastUpdate: Date.now() - 10_000 }
  const text = { ...own, type: TopicType.writing, parentId: notebook }
  const set = { ...own, type: TopicType.own, parentId }
  // One of each case: a text put straight into a public folder, a set marked as shared, a set kept
  // private and a rejected text. The first two must wait for approval, the other two keep their
  // status.
  const topics = [
    { ...text, name: 'A walk' },
    { ...set, name: 'Birds', status: TopicStatus.shared },
    { ...set, name: 'My diary' },
    // As earlier versions mark what was rejected.
    { ...text, name: 'Rejected', parentId: AppConstants.writingRootId, importedId: notebook },
  ].map(topic => Topic.create({ ...topic, id: newOwnId() }))
  const cards = topics.map(({ id }) => Card.create({ ...own, id: newOwnId(), parentId: id }))
  const ids = topics.map(({ id }) => id!)
  const send = async (lastUpdate: number) => {
    for (const record of [...cards, ...topics]) {
      await author.call('updateObjects', { records: [{ ...record, lastUpdate }] })
    }
  }
  // Puts the answer into the order of the ids that were asked for; a topic left out of it gives
  // undefined.
  const statuses = async () => {
    const found = await author.call('getTopicByIds', { ids })
    return ids.map(id => found.find(topic => topic.id === id)?.status)
  }
  const waiting = async (folderId: Id, openedId: Id) => {
    const asked = { folderId, openedId, appId, before: -1 }
    return (await admin.call('getTopicsWaitingStatus', asked)).filter(({ id }) => ids.includes(id!))
  }
  const { published, shared, waiting: isWaiting } = TopicStatus
  // The same time twice, then a millisecond later: neither a repeated nor a newer send gets a
  // topic past approval, and the folder stays empty.
  for (const lastUpdate of [own.lastUpdate, own.lastUpdate, own.lastUpdate + 1]) {
    await send(lastUpdate)
    expect(await statuses()).toEqual([isWaiting, isWaiting, published, published])
    expect(
      await admin.call('getTopicsOfParents', { parentIds: [notebook], since: new Map() }),
    ).toEqual(new Map([[notebook, []]]))
  }
  const found = [
    ...(await waiting(AppConstants.writingRootId, notebook)),
    ...(await waiting(parentId, parentId)),
  ]
  expect(found.map(({ name }) => name)).toEqual(['A walk', 'Birds'])
  for (const topic of found) {
    const approved = { ...topic, parentId: notebook }
    expect(await admin.call('approveTopic', { userId: admin.userId, topic: approved })).toBe(1)
  }
  // Repeats the last send, with the same time, after approval. It must not put anything back to
  // waiting.
  await send(own.lastUpdate + 1)
  expect(await statuses()).toEqual([published, shared, published, published])
  const stranger = await learner('stan-reads')
  // The diary and the rejected text have the status published too, yet a stranger gets neither of
  // them, nor the shared set by its id. The status alone doesn't make a topic readable.
  expect(await stranger.call('getTopicByIds', { ids })).toMatchObject([{ name: 'A walk' }])
  expect(await stranger.call('getCardIdsData', { topicIds: ids })).toMatchObject([
    { id: ids[0], cardIds: [cards[0]!.id] },
  ])
})
