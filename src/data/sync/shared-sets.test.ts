/*
 * Plays a whole class against one service: a teacher shares a set of cards, an account with
 * permissions approves it, and three pupils find and import it, then take over later versions.
 * Each person has a device of their own, while the service, its database and the faked date are
 * common to them, so moving the date ages everybody's records together. A new version reaches the
 * pupils only once it has been shared and approved again, and each pupil has then imported it. The
 * single test goes through these rounds in order, and later expectations rest on what each pupil
 * did earlier.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openStore } from '../../../server/store/open-store'
import { Device } from '../../../server/testing/device'
import { discussedAs, draftOf } from '../../../shared/learning/own-cards'
import { Card, Discussion } from '../../../shared/records'
import { SetSource, TalkType, TopicStatus } from '../../../shared/records/codes'
import { form, openDevice } from '../testing/device'
import { useRestorableService } from '../testing/restorable-service'

/** Each device loads the whole app, which is slow when many tests run at once. */
vi.setConfig({ testTimeout: 600_000 })

const { address, database } = useRestorableService()
const day = 86_400_000
const letters = ['a', 'b', 'c', 'd', 'e']
const search = { words: 'rivers', source: SetSource.here, byAccount: false }

// Only `Date` is faked. Timeouts still run for real, so requests and background sending go on
// while the test decides what day it is.
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.useFakeTimers({ toFake: ['Date'] })
})
afterEach(() => void vi.useRealTimers())

/**
 * Jumps ahead from the present faked time, so calls add up: 5 and then 7 days put the second
 * correction 12 days after the start.
 */
const pass = (days: number) => vi.setSystemTime(Date.now() + days * day)

/**
 * Signs up a new person on a device of their own and adds helpers that read the records afresh at
 * each call. `cards` also expects exactly one topic, so an import that made a second copy of the
 * set would fail in every helper built on it.
 */
async function openFor(name: string) {
  const device = await openDevice(address())
  device.goOnline(true)
  const email = `${name}@example.org`
  expect(await device.signUp({ ...form, account: `${name}_school`, name, email })).toBe(true)
  const cards = async () => {
    const topics = await device.learner().ownTopics.load()
    expect(topics).toHaveLength(1)
    const found = await device.learner().ownCards.load('parentId = ?', [topics[0]!.id])
    return found.sort((a, b) => a.orderIndex! - b.orderIndex!)
  }
  const card = async (front: string) => (await cards()).find(one => one.frontText === front)!
  return {
    ...device,
    card,
    texts: async () => (await cards()).map(({ frontText, backText }) => frontText + backText),
    topic: async () => (await device.learner().ownTopics.load())[0]!,
    correct: async (front: string, answer: string) => {
      const [topic, before] = [(await device.learner().ownTopics.load())[0]!, await card(front)]
      const draft = draftOf(before)
      await device.correctOwnCard(topic, before, {
        ...draft,
        back: { ...draft.back, text: answer },
      })
    },
    // Saving sends in the background, so this also waits until the device is at rest.
    async synchronise() {
      await device.learner().synchronise()
      await device.rest()
    },
    /** Finds the set, imports it, and returns whether it was newer than the learner's. */
    async import() {
      // The flag is read from the search before the import. The second search proves that
      // importing has cleared it.
      const found = await device.findCardSets(search)
      expect(found).toHaveLength(1)
      expect(await device.importCardSets(found, search)).toEqual([])
      expect((await device.findCardSets(search))[0]!.isNewer).toBe(false)
      return found[0]!.isNewer
    },
  }
}
type Person = Awaited<ReturnType<typeof openFor>>

/** A class whose teacher has shared a set of cards. */
async function openClass() {
  const admin = new Device(address())
  await admin.signUp('head_of_school')
  const store = openStore(database())
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", admin.userId)
  const teacher = await openFor('Tess')
  // Loads the topic at each call, as its status changes between rounds. The teacher synchronises
  // before the admin asks, since the admin's list comes from the service.
  const share = async () => {
    await teacher.shareOwnTopic(await teacher.topic())
    await teacher.synchronise()
    const folders = { folderId: '-100', openedId: '-100', appId: teacher.learner().owner.appId }
    const [topic] = await admin.call('getTopicsWaitingStatus', { ...folders, before: -1 })
    expect(await admin.call('approveTopic', { userId: admin.userId, topic: topic! })).toBe(1)
  }
  const topic = await teacher.createTopic('Rivers')
  // The latest card comes first.
  for (const letter of letters.toReversed()) {
    await teacher.addCard(topic, Card.create({ frontText: letter, backText: '1' }))
  }
  await share()
  return { store, teacher, share, topic }
}

/**
 * Files the question under the id from `discussedAs` instead of the id of the pupil's copy, so
 * questions about different copies meet in one place.
 */
function ask({ learner }: Person, card: Card, content: string) {
  const { appId, ask, userId } = learner().owner
  const parentId = discussedAs(card)
  const discussion = Discussion.create({ appId, parentId, userId, content, type: TalkType.card })
  return ask('insert', { discussion })
}

const practised = async ({ learner }: Person, card: Card) =>
  (await learner().progress.load('cardId = ?', [card.id])).map(({ boxNum }) => boxNum)

test('what a teacher corrects, adds and removes reaches the pupils who have the cards, and their questions the teacher', async () => {
  const { share, store, teacher, topic } = await openClass()
  const [ann, bob, eve] = [await openFor('Ann'), await openFor('Bob'), await openFor('Eve')]
  for (const pupil of [ann, bob, eve]) {
    expect(await pupil.import()).toBe(false)
    expect(await pupil.texts()).toEqual(['a1', 'b1', 'c1', 'd1', 'e1'])
  }
  // Kept for the end, where the same ids show that later imports changed the existing topics.
  const ids = await Promise.all([ann, bob, eve].map(async pupil => (await pupil.topic()).id))
  const [a, d] = [await ann.card('a'), await eve.card('d')]
  await ann.playOwn(1, { ...a, database: 3 })
  await ann.learner().notes.write(a.id!, 'The longest', { database: 3 })
  await bob.addCard(await bob.topic(), Card.create({ frontText: 'own', backText: '1' }))

  pass(5)
  await teacher.followOtherDevices()
  await teacher.correct('a', '2')
  await teacher.deleteOwnCards([await teacher.card('d')])
  await teacher.addCard(topic, Card.create({ frontText: 'f', backText: '1' }))
  await share()
  // The menu offers to share it again at once.
  await vi.waitFor(async () => expect((await teacher.topic()).status).toBe(TopicStatus.shared))

  // Two are offline meanwhile: one corrects a card in his own way and marks the removed one, the other practises it.
  for (const pupil of [bob, eve]) pupil.goOnline(false)
  // Bob's answer is 7 days older than the teacher's later "2" for the same card, yet his must
  // stay: "bmine" below.
  await bob.correct('b', 'mine')
  const marked = await bob.card('d')
  await bob.learner().boxes.toggle('bookmarked', marked.id!, marked.parentId!, 3)
  await eve.playOwn(1, { ...d, database: 3 })
  // Ann has left "d" untouched, so it goes with the update, while the new "f" comes first.
  expect(await ann.import()).toBe(true)
  expect(await ann.texts()).toEqual(['f1', 'a2', 'b1', 'c1', 'e1'])

  pass(7)
  await teacher.correct('b', '2')
  await share()
  for (const pupil of [bob, eve]) pupil.goOnline(true)
  // Bob and Eve missed the first update, so this one import must bring them both rounds.
  for (const pupil of [ann, bob, eve]) expect(await pupil.import()).toBe(true)
  for (const pupil of [ann, bob, eve]) await pupil.synchronise()
  expect(await ann.texts()).toEqual(['f1', 'a2', 'b2', 'c1', 'e1'])
  // Bob keeps "d" for his bookmark and Eve for her practice, although the teacher has removed it.
  // His own card stays too.
  expect(await bob.texts()).toEqual(['own1', 'f1', 'a2', 'bmine', 'c1', 'd1', 'e1'])
  expect(await eve.texts()).toEqual(['f1', 'a2', 'b2', 'c1', 'd1', 'e1'])
  expect(await Promise.all([ann, bob, eve].map(async pupil => (await pupil.topic()).id))).toEqual(
    ids,
  )
  // One round of practice has led to box 2, and the corrected text of "a" doesn't reset it.
  expect(await practised(ann, a)).toEqual([2])
  expect(await practised(eve, d)).toEqual([2])
  expect(await ann.learner().notes.load('cardId = ?', [a.id])).toHaveLength(1)

  // Four people hold four copies of "a", but the set shrinks to one id, that of the teacher's
  // card.
  const talks = [ann, bob, eve, teacher].map(async one => discussedAs(await one.card('a')))
  expect(new Set(await Promise.all(talks))).toEqual(new Set([(await teacher.card('a')).id]))
  await ask(ann, a, 'Which one is longer?')
  // Renamed, because `ask` is already the helper above.
  const { ask: call, appId, userId } = teacher.learner().owner
  const asked = { userId, appId, cursor: undefined, newest: -1 }
  await vi.waitFor(async () => {
    const { result } = await call('getMessageByUser', asked)
    expect(result?.results).toMatchObject([{ senderId: ann.learner().owner.userId }])
  })

  // Each sees what it is about in their own copy, and she also after she has removed the card.
  const removed = await teacher.card('a')
  // Offline, Bob's device has to find his own copy from the teacher's card id without the service.
  bob.goOnline(false)
  expect(await bob.findCard(removed.id!)).toMatchObject({ id: (await bob.card('a')).id })
  await teacher.deleteOwnCards([removed])
  await teacher.synchronise()
  expect(await teacher.findCard(removed.id!)).toMatchObject({ frontText: 'a', backText: '2' })
  await store.close()
})
