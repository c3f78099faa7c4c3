import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { beginSession, currentUser } from '../../core/session'
import { network } from '../../device/network'
import { Day, isValidDate } from '../../model/basics/day'
import { AppConstants } from '../../model/edition'
import { languageTag } from '../../model/learning/own-cards'
import { cardProgressId } from '../../model/learning/review'
import { Card, CardProgress, type Topic } from '../../model/records'
import { TopicType } from '../../model/records/codes'
import { connect } from '../../remote'
import { connection } from '../../remote/connection'
import { openMemoryDatabases } from '../../storage/memory'
import { restoreUser } from '../account/account'
import { signUp } from '../account/registration'
import { learner } from '../learner/learner'
import { useDatabases } from '../sync/databases'
import { findWaiting } from '../sync/waiting'
import { loadCardLists, loadCards } from './cards'
import { ownRootOf } from './own'
import {
  addOwnCard,
  cardsToUpload,
  createOwnTopic,
  currentIdOf,
  deleteOwnCards,
  deleteOwnTopic,
  uploadOwnTopic,
  uploadOwnTopics,
} from './own-topics'
import { loadChildTopics } from './topics'

let server: Awaited<ReturnType<typeof startServer>>
const online = vi.spyOn(network, 'isOnline', 'get')
const myData = AppConstants.myDataRootId

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  server = await startServer({ port: 0, database: ':memory:', appFolder: '/nowhere' })
  connect({ base: `${server.address}/` })
  online.mockReturnValue(true)
  useDatabases(await openMemoryDatabases())
  await restoreUser()
  const password = 'geheim12'
  const account = { account: 'lan_anh', name: 'Lan Anh', email: 'lan@example.org' }
  expect(await signUp({ ...account, password, confirmation: password })).toBe(true)
})
afterAll(() => server.close())
beforeEach(() => void online.mockReturnValue(true))

const word = (frontText: string) => Card.create({ frontText, backText: `${frontText}!` })

/** What the learner sees of the own topics. */
async function look() {
  const topics = await loadChildTopics(ownRootOf(TopicType.own)!)
  return Promise.all(
    topics.map(async topic => {
      const [list] = await loadCardLists([topic])
      const cards = await loadCards(3, list?.cardIds ?? [])
      return [topic.name, topic.totalCardNum, cards.map(card => card.frontText)]
    }),
  )
}

/** The same learner on a device that was never used before. */
async function moveToNewDevice() {
  useDatabases(await openMemoryDatabases())
  beginSession(currentUser())
  await learner().synchronise()
}

/** The service carries out the requests, but its responses are lost. */
async function losingAnswers(method: string, act: () => Promise<unknown>) {
  const { fetch } = connection
  connect({
    fetch: async (...request) => {
      const response = await fetch(...request)
      if (String(request[1].body).includes(method)) throw new TypeError('Failed to fetch')
      return response
    },
  })
  await act()
  connect({ fetch })
}

async function practise(topic: Topic, card: Card) {
  const { appId, userId } = learner().owner
  const cardId = card.id!
  await learner().progress.save(
    CardProgress.create({
      id: cardProgressId(userId, appId, cardId),
      appId,
      userId,
      cardId,
      boxNum: 3,
      lastUpdate: Date.now(),
      parentId: topic.id,
      realParentId: topic.id,
    }),
  )
  await learner().boxes.toggle('bookmarked', cardId, topic.id!, 3)
}

it('brings what was made without a network to the service, with all progress under the new ids', async () => {
  online.mockReturnValue(false)
  const made = await createOwnTopic('Animals', myData)
  const cat = await addOwnCard(made, word('cat'))
  await addOwnCard(made, word('dog'))
  await practise(made, cat)
  expect(isValidDate(made.id)).toBe(true)
  expect(await look()).toEqual([['Animals', 2, ['cat', 'dog']]])

  online.mockReturnValue(true)
  // The service stores the cards, but its responses are lost, so the learner has to try again.
  await losingAnswers('addNewCardServer', () => expect(uploadOwnTopic(made)).rejects.toThrow())
  expect(await cardsToUpload(made)).toHaveLength(2)
  const topic = await uploadOwnTopic(made)
  expect(isValidDate(topic.id)).toBe(false)
  expect(await cardsToUpload(topic)).toEqual([])
  await learner().synchronise()

  for (const open of [async () => {}, moveToNewDevice]) {
    await open()
    expect(await look()).toEqual([['Animals', 2, ['cat', 'dog']]])
    const [boxes] = await learner().boxes.sort(await loadCardLists([topic]))
    expect(boxes?.cardBox0).toHaveLength(1)
    expect(boxes?.cardBox3).toEqual(boxes?.cardBookmarks)
    const [practised] = await loadCards(3, boxes!.cardBox3)
    expect(practised?.frontText).toBe('cat')
  }
})

it('sends what was made without a network once there is one, and can tell what still waits', async () => {
  const waiting = () => findWaiting(learner().owner)
  online.mockReturnValue(false)
  const tag = languageTag({ frontLanguage: 21, backLanguage: 53 })
  const [open, closed] = [
    await createOwnTopic('Open', myData),
    await createOwnTopic('Closed', myData, { tag }),
  ]
  await addOwnCard(closed, word('uno'))
  expect(await waiting()).toEqual(['My Data'])

  online.mockReturnValue(true)
  await uploadOwnTopics(({ id }) => id === open.id)
  expect(isValidDate(currentIdOf(open.id!))).toBe(true)
  // A screen that was opened before the upload still has the old id.
  const card = await addOwnCard(closed, word('dos'))
  expect(card).toMatchObject({ frontLanguage: 21, backLanguage: 53 })
  expect(await look()).toContainEqual(['Closed', 2, ['uno', 'dos']])
  await uploadOwnTopics()
  await learner().synchronise()
  expect(await waiting()).toEqual([])
  await moveToNewDevice()
  expect(await look()).toEqual(
    expect.arrayContaining([
      ['Closed', 2, ['uno', 'dos']],
      ['Open', 0, []],
    ]),
  )
})

it('makes topics and cards at the service at once, and shows changes of another device', async () => {
  const topic = await createOwnTopic('Fruit', myData)
  const apple = await addOwnCard(topic, word('apple'))
  expect([topic.id, apple.id].map(isValidDate)).toEqual([false, false])
  const first = learner()
  await moveToNewDevice()
  await learner().ownCards.save(Card.copy(apple, { frontText: 'pear', lastUpdate: Date.now() + 1 }))
  await learner().synchronise()

  useDatabases(first.owner.databases)
  beginSession(currentUser())
  await learner().synchronise()
  expect(await look()).toContainEqual(['Fruit', 1, ['pear']])
})

it('settles what the service tells of after its answer got lost', async () => {
  const topic = await createOwnTopic('Birds', myData)
  await addOwnCard(topic, word('owl'))
  await losingAnswers('addNew', async () => {
    await addOwnCard(topic, word('crow'))
    await createOwnTopic('Fish', myData)
  })
  await learner().synchronise()
  const names = async () => (await look()).map(([name]) => name)
  expect((await names()).filter(name => name === 'Fish')).toHaveLength(2)

  await uploadOwnTopics()
  await learner().synchronise()
  expect((await names()).filter(name => name === 'Fish')).toHaveLength(1)
  expect(await look()).toContainEqual(['Birds', 2, ['owl', 'crow']])
})

it('keeps a topic whose other self was deleted before it was uploaded', async () => {
  online.mockReturnValue(false)
  const made = await createOwnTopic('Trees', myData)
  await addOwnCard(made, word('oak'))
  online.mockReturnValue(true)
  await losingAnswers('addNewCardServer', () => expect(uploadOwnTopic(made)).rejects.toThrow())
  await learner().synchronise()
  const all = await loadChildTopics(ownRootOf(TopicType.own)!)
  await deleteOwnTopic(all.find(({ id, name }) => name === 'Trees' && id !== made.id)!)
  await learner().synchronise()
  await uploadOwnTopic(made)
  await learner().synchronise()
  await moveToNewDevice()
  expect(await look()).toContainEqual(['Trees', 1, ['oak']])
})

it('takes a change from a device whose clock is slow', async () => {
  const topic = await createOwnTopic('Numbers', myData)
  const yesterday = Date.now() - 86_400_000
  await learner().ownTopics.save({ ...topic, name: 'Figures', lastUpdate: yesterday })
  await learner().synchronise()
  await moveToNewDevice()
  expect(await look()).toContainEqual(['Figures', 0, []])
})

it('deletes cards and topics on all devices, and they are due no more', async () => {
  const topic = await createOwnTopic('Weather', myData)
  const [rain, sun] = [await addOwnCard(topic, word('rain')), await addOwnCard(topic, word('sun'))]
  for (const card of [rain, sun]) await practise(topic, card)
  const tomorrow = Day.add(Day.start(Date.now()), 1)
  const known = [...(await learner().progress.ofCards([rain.id!, sun.id!])).values()]
  await learner().progress.save(
    ...known.map(record => CardProgress.copy(record, { reviewDate: tomorrow })),
  )
  const due = async () => (await learner().progress.due(Day.add(tomorrow, 1))).length
  await learner().synchronise()
  expect(await due()).toBe(2)
  const first = learner()
  await moveToNewDevice()
  await deleteOwnCards([rain])
  expect([await look(), await due()]).toEqual([
    expect.arrayContaining([['Weather', 1, ['sun']]]),
    1,
  ])
  await learner().synchronise()

  useDatabases(first.owner.databases)
  beginSession(currentUser())
  await learner().synchronise()
  expect(await look()).toContainEqual(['Weather', 1, ['sun']])
  await deleteOwnTopic(topic)
  await learner().synchronise()
  await moveToNewDevice()
  expect((await look()).map(([name]) => name)).not.toContain('Weather')
  expect(await due()).toBe(0)
})

it('keeps a card in its topic when the service refuses it', async () => {
  const topic = await createOwnTopic('Colours', myData)
  const { fetch } = connection
  connect({ fetch: async () => new Response('', { status: 500 }) })
  await addOwnCard(topic, word('red'))
  connect({ fetch })
  expect(await look()).toContainEqual(['Colours', 1, ['red']])
  await uploadOwnTopic(topic)
  expect(await look()).toContainEqual(['Colours', 1, ['red']])
  expect(await cardsToUpload(topic)).toEqual([])
})

it('stores cards at once, however long the service takes', async () => {
  const topic = await createOwnTopic('Slow', myData)
  const { fetch } = connection
  let answer = () => {}
  const patience = new Promise<void>(resolve => {
    answer = resolve
  })
  connect({ fetch: (...request) => patience.then(() => fetch(...request)) })
  const adding = [addOwnCard(topic, word('snail')), addOwnCard(topic, word('sloth'))]
  const stored = async () => (await look()).find(([name]) => name === 'Slow')
  await vi.waitFor(async () => expect(await stored()).toEqual(['Slow', 2, ['snail', 'sloth']]))
  expect(await cardsToUpload(topic)).toHaveLength(2)

  answer()
  await Promise.all(adding)
  connect({ fetch })
  expect(await cardsToUpload(topic)).toEqual([])
  expect(await stored()).toEqual(['Slow', 2, ['snail', 'sloth']])
})
