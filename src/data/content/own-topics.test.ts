/*
 * Takes own topics and cards all the way from the functions that change them, through the database
 * of the device, to a real server in memory and back to a second device. One account, signed up at
 * the start, serves all tests, so topics that a test doesn't delete are still there in the next
 * ones. The connection, the databases and the session are shared too: a test that replaces fetch
 * to disturb the traffic has to put the real one back. After synchronising, a move to an empty
 * device shows what the service really holds.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import { draftOf, languageTag } from '../../../shared/learning/own-cards'
import { cardProgressId } from '../../../shared/learning/review'
import { Card, CardProgress, Topic } from '../../../shared/records'
import { SourceCode, TopicStatus, TopicType } from '../../../shared/records/codes'
import { refusals } from '../../../shared/wire/refusals'
import { writeException } from '../../../shared/wire/wire'
import { beginSession, currentUser } from '../../core/session'
import { network } from '../../device/network'
import { connect } from '../../remote'
import { connection } from '../../remote/connection'
import { openMemoryDatabases } from '../../storage/memory'
import { restoreUser } from '../account/account'
import { signUp } from '../account/registration'
import { learner } from '../learner/learner'
import { useDatabases } from '../sync/databases'
import { findWaiting } from '../sync/waiting'
import { loadCards } from './cards'
import { ownContent, ownRootOf } from './own'
import {
  addOwnCard,
  changeOwnTopic,
  correctOwnCard,
  createOwnTopic,
  deleteOwnCards,
  deleteOwnTopic,
  isOnlyHere,
} from './own-topics'
import { loadCardLists, loadChildTopics } from './topics'

let server: Awaited<ReturnType<typeof startServer>>
/**
 * Replaces the getter itself, so that each test can switch the network off and on without touching
 * the connection.
 */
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
// Brings the network back even if the test before failed while offline. Without void, the hook
// would return the mock, and Vitest calls a function returned here as a clean-up.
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
  // The empty databases have to be in place before the session begins again and synchronises. What
  // look finds afterwards has come from the service, and whatever the old device had not sent is
  // missing.
  useDatabases(await openMemoryDatabases())
  beginSession(currentUser())
  await learner().synchronise()
}

/**
 * Leaves two separate traces of a card, its progress in box 3 and a bookmark, since both have to
 * survive the way to the service.
 */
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
      dataType: SourceCode.own,
    }),
  )
  await learner().boxes.toggle('bookmarked', cardId, topic.id!, 3)
}

it('brings what was made without a network to the service, with all progress', async () => {
  await learner().synchronise()
  online.mockReturnValue(false)
  const tag = languageTag({ frontLanguage: 21, backLanguage: 53 })
  const topic = await createOwnTopic('Animals', myData, { tag })
  const cat = await addOwnCard(topic, word('cat'))
  // The new card names no language itself, so the 21 can only come from the tag of its topic.
  expect(await addOwnCard(topic, word('dog'))).toMatchObject({ frontLanguage: 21 })
  await practise(topic, cat)
  const waiting = () => findWaiting(learner().owner)
  expect([await look(), await waiting(), await isOnlyHere(topic)]).toEqual([
    [['Animals', 2, ['dog', 'cat']]],
    expect.arrayContaining(['My Data', 'Progress']),
    true,
  ])

  online.mockReturnValue(true)
  await learner().synchronise()
  expect([await waiting(), await isOnlyHere(topic)]).toEqual([[], false])
  // Looks first on the same device, then on a new one. The ids of the topic and the card made
  // offline are used on both, so they must not change when they are sent.
  for (const open of [async () => {}, moveToNewDevice]) {
    await open()
    // This exact comparison needs an account without other topics, so the test has to stay ahead
    // of those that leave some behind.
    expect(await look()).toEqual([['Animals', 2, ['dog', 'cat']]])
    const [boxes] = await learner().boxes.sort(await loadCardLists([topic]))
    expect(boxes).toMatchObject({ cardBox3: [cat.id], cardBookmarks: [cat.id] })
  }
})

it('finds the cards and topics with pictures among thousands', async () => {
  const picture = `uploads/${'a'.repeat(40)}.png`
  const topic = await createOwnTopic('With pictures', myData)
  await addOwnCard(topic, word('no picture'))
  await addOwnCard(topic, Card.create({ frontText: 'one', backTexts: [`@PS@${picture}@PE@`] }))
  const { ownCards, ownTopics } = learner()
  expect((await ownCards.withUploads()).map(({ frontText }) => frontText)).toEqual(['one'])
  // A picture on a card doesn't make its topic one with a picture: only the topic's own fields
  // count.
  expect(await ownTopics.withUploads()).toEqual([])
  await deleteOwnTopic(topic)
})

it('keeps what is changed while the first version is being sent, or its answer gets lost', async () => {
  online.mockReturnValue(false)
  const topic = await createOwnTopic('Tres', myData)
  const [oak, fir] = [await addOwnCard(topic, word('oka')), await addOwnCard(topic, word('fir'))]
  const { fetch } = connection
  // Restores the real connection first, so that only requests already under way lose their
  // answers. Then it changes a name, corrects a text and deletes a card, all of which the service
  // has just received in their first version.
  const change = async () => {
    connect({ fetch })
    await changeOwnTopic(topic, { name: 'Trees' })
    await learner().ownCards.save(Card.copy(oak, { frontText: 'oak' }))
    await deleteOwnCards([fir])
  }
  online.mockReturnValue(true)
  let changing: Promise<void> | undefined
  connect({
    async fetch(...request) {
      // The request really reaches the service before its answer is thrown away, so the service
      // has stored what the device believes to be unsent.
      const response = await fetch(...request)
      if (!String(request[1].body).includes('updateObjects')) return response
      // If several such requests are under way, they share one change and all wait for its end.
      changing ??= change()
      await changing
      throw new TypeError('Failed to fetch')
    },
  })
  await learner().synchronise()
  await learner().synchronise()
  for (const open of [async () => {}, moveToNewDevice]) {
    await open()
    // The pattern fits both "Tres" and "Trees", so a second topic left under the old name would be
    // noticed.
    expect((await look()).filter(([name]) => /^Tre/.test(String(name)))).toEqual([
      ['Trees', 1, ['oak']],
    ])
  }
})

it('keeps what arrives from another device while the learner is changing the same', async () => {
  const topic = await createOwnTopic('Pets', myData)
  const card = await addOwnCard(topic, word('ct'))
  const { owner, ownCards, ownTopics } = learner()
  // Holds the mutex for a tenth of a second before it writes. The two changes below thus start
  // with records from before the arrival, and would overwrite it if they saved those as a whole.
  const arriving = owner.mutex.runExclusive(async () => {
    await new Promise(resolve => setTimeout(resolve, 100))
    const lastUpdate = Date.now()
    const cards = ownCards.saving([Card.copy(card, { backText: 'Katze', lastUpdate })])
    const topics = ownTopics.saving([Topic.copy(topic, { name: 'My pets', lastUpdate })])
    await owner.databases.learner.write(cards, topics)
  })
  const draft = draftOf(card)
  const front = { ...draft.front, text: 'cat' }
  // Only the front differs from the draft that the learner has seen, so "ct" becomes "cat" while
  // the back takes the "Katze" that arrived. The topic gets a new status in the same way and keeps
  // its new name.
  await Promise.all([
    arriving,
    correctOwnCard(topic, card, { ...draft, front, seen: draft }),
    changeOwnTopic(topic, { status: TopicStatus.waiting }),
  ])
  expect(await ownCards.load('id = ?', [card.id])).toMatchObject([
    { frontText: 'cat', backText: 'Katze' },
  ])
  expect(await ownTopics.load('id = ?', [topic.id])).toMatchObject([
    { name: 'My pets', status: TopicStatus.waiting },
  ])
  await deleteOwnTopic(topic)
})

it('keeps for a newer service what an older one refuses, and warns before a log-out until then', async () => {
  // Sends what earlier tests left, since the list of what waits is compared exactly below.
  await learner().synchronise()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { fetch } = connection
  const refusal = writeException(refusals.impossible, 'A topic or card has to be added first')
  // Refuses only requests that contain updateObjects; all others still reach the real service.
  connect({
    fetch: async (...request) =>
      String(request[1].body).includes('updateObjects') ? new Response(refusal) : fetch(...request),
  })
  const topic = await createOwnTopic('Planets', myData)
  for (const name of ['Mars', 'Venus']) await addOwnCard(topic, word(name))
  const waiting = () => findWaiting(learner().owner)
  // Begins the session anew in each round: a refusal must neither drop the changes nor let them be
  // forgotten at the next start.
  for (let start = 0; start < 2; start++) {
    beginSession(currentUser())
    await learner().synchronise()
    expect(await waiting()).toEqual(['My Data'])
  }
  connect({ fetch })
  await learner().synchronise()
  expect(await waiting()).toEqual([])
  await moveToNewDevice()
  expect(await look()).toContainEqual(['Planets', 2, ['Venus', 'Mars']])
})

it('deletes at once what an account has that is too full for more', async () => {
  const topic = await createOwnTopic('Fruits', myData)
  const [apple] = [await addOwnCard(topic, word('apple')), await addOwnCard(topic, word('plum'))]
  await learner().synchronise()
  const { fetch } = connection
  const refusal = writeException(refusals.noRoom, 'The account has no room for more')
  // Refuses every request with the text of the extra card. The deletion of the apple only gets
  // through if it is sent in a request without that card.
  connect({
    fetch: async (...request) =>
      String(request[1].body).includes('one too many') ? new Response(refusal) : fetch(...request),
  })
  online.mockReturnValue(false)
  await addOwnCard(topic, word('one too many'))
  await deleteOwnCards([apple!])
  online.mockReturnValue(true)
  await learner().synchronise()
  // The refusal is still in force here, and the extra card stays behind on the old device. The
  // plum alone shows that the deletion has arrived.
  await moveToNewDevice()
  expect(await look()).toContainEqual(['Fruits', 1, ['plum']])
  connect({ fetch })
})

it('is synchronised although a request gets lost or comes when the service is busy', async () => {
  const { fetch } = connection
  const replies = [
    () => Promise.reject(new TypeError('The connection broke')),
    async () => new Response('Please try again in a moment', { status: 503 }),
  ]
  connect({
    // The first matching request breaks and the second gets a 503. After that the list of replies
    // is empty, shift gives undefined, and the request goes to the real service.
    fetch: (address, request) =>
      (address.includes('tavrin/memory') && replies.shift()?.()) || fetch(address, request),
  })
  online.mockReturnValue(false)
  await createOwnTopic('Mornings', myData)
  online.mockReturnValue(true)
  // One call has to get past both failures, as nothing may be waiting after it.
  await learner().synchronise()
  connect({ fetch })
  expect(await findWaiting(learner().owner)).toEqual([])
})

it('takes a change from a device whose clock is slow', async () => {
  const topic = await createOwnTopic('Numbers', myData)
  const yesterday = Date.now() - 86_400_000
  // The time of this change is a day before that of the topic it replaces. Compared by time alone,
  // the older name would win.
  await learner().ownTopics.save({ ...topic, name: 'Figures', lastUpdate: yesterday })
  await learner().synchronise()
  await moveToNewDevice()
  expect(await look()).toContainEqual(['Figures', 0, []])
})

it('deletes cards and topics on all devices, and they are due no more', async () => {
  const topic = await createOwnTopic('Weather', myData)
  const [rain, sun] = [await addOwnCard(topic, word('rain')), await addOwnCard(topic, word('sun'))]
  for (const card of [rain, sun]) await practise(topic, card)
  // The reviews are moved to tomorrow and counted up to the day after, so both cards are due
  // whatever the time of day.
  const tomorrow = Day.add(Day.start(Date.now()), 1)
  const known = [...(await learner().progress.ofCards([rain.id!, sun.id!])).values()]
  await learner().progress.save(
    ...known.map(record => CardProgress.copy(record, { reviewDate: tomorrow })),
  )
  // Asks for the learner at each call, so it counts on whichever device is in use at that moment.
  const due = async () => (await learner().due.cards(Day.add(tomorrow, 1))).length
  await learner().synchronise()
  expect(await due()).toBe(2)
  // Keeps hold of the first device, whose databases are needed again after the move.
  const first = learner()
  await moveToNewDevice()
  await deleteOwnCards([rain])
  // The deleted card is gone from the list and from the due ones before anything is synchronised.
  expect([await look(), await due()]).toEqual([
    expect.arrayContaining([['Weather', 1, ['sun']]]),
    1,
  ])
  await learner().synchronise()

  // Back on the first device, which still has the rain card and its progress until it
  // synchronises.
  useDatabases(first.owner.databases)
  beginSession(currentUser())
  await learner().synchronise()
  expect(await look()).toContainEqual(['Weather', 1, ['sun']])
  await deleteOwnTopic(topic)
  await learner().synchronise()
  await moveToNewDevice()
  expect((await look()).map(([name]) => name)).not.toContain('Weather')
  // The sun card was never deleted itself: it must stop being due because its topic is gone.
  expect(await due()).toBe(0)
})

it('adds cards at the beginning, also after others were deleted or corrected', async () => {
  const topic = await createOwnTopic('Numbers', myData)
  // Both cards are added at the same time, from the same topic object.
  const [one, two] = await Promise.all(['one', 'two'].map(name => addOwnCard(topic, word(name))))
  await addOwnCard(topic, word('three'))
  await deleteOwnCards([one!])
  await correctOwnCard(topic, two!, { ...draftOf(two!), hint: '2' })
  // Loads the topic as it is after the deletion and the correction, instead of using the object
  // from its creation. The new card must still come first, and the corrected one must keep its
  // place.
  const [shown] = await ownContent.topics([topic.id!])
  await addOwnCard(shown!, word('four'))
  // There is only one such topic, since the earlier "Numbers" was renamed to "Figures".
  const [numbers] = (await look()).filter(([name]) => name === 'Numbers')
  expect(numbers).toEqual(['Numbers', 3, ['four', 'three', 'two']])
  await deleteOwnTopic(topic)
})

it('stores cards at once, however long the service takes', async () => {
  const topic = await createOwnTopic('Slow', myData)
  await learner().synchronise()
  const { fetch } = connection
  let answer = () => {}
  // The promise runs its function at once, so answer is the real resolve before any request is
  // made.
  const late = new Promise<void>(resolve => {
    answer = resolve
  })
  connect({ fetch: (...request) => late.then(() => fetch(...request)) })
  // No request gets a reply yet. If adding a card waited for the service, this line would never
  // finish.
  await Promise.all([addOwnCard(topic, word('snail')), addOwnCard(topic, word('sloth'))])
  expect(await look()).toContainEqual(['Slow', 2, ['sloth', 'snail']])
  answer()
  connect({ fetch })
  expect(await isOnlyHere(topic)).toBe(false)
})
