/*
 * Learners on simulated devices build card sets, share them, import each other's sets, ask about
 * cards and remove them. The helpers follow one path: newSet() makes a set, share() has an
 * administrator approve it, importSet() gives somebody a copy, and correct() and ask() act on the
 * first published card of a set. Three tests in the middle skip the devices and call removedCard()
 * on a store that they fill themselves.
 */
import { expect, test, vi } from 'vitest'
import { discussedAs } from '../../shared/learning/own-cards'
import { Card, Discussion, MyCardData, Note, Topic } from '../../shared/records'
import { SetSource, Status, TalkType, TopicStatus } from '../../shared/records/codes'
import { openStore } from '../store/open-store'
import { createTables } from '../store/tables'
import { appId, type Device } from '../testing/device'
import { useService } from '../testing/service'
import { copiedFrom, removedCard, written } from './copy-set'

const { database, learner, noticesOf } = useService()

/**
 * Two saves can fall into one millisecond, and the clock alone would then give both the same
 * lastUpdate. With the clock at 1000, two calls in a row give 1001 and 1002.
 */
let changes = 0
/** Each change is later than all before. */
const later = () => Date.now() + ++changes

const cardsOf = async (device: Device, { id }: Topic) => {
  const asked = { parentIds: [id!], since: new Map(), limit: -1 }
  const cards = (await device.call('getCardsOfParents', asked)).get(id!) ?? []
  return cards.filter(({ status }) => status === Status.published)
}

const save = (device: Device, ...records: (Card | Topic)[]) =>
  device.call('updateObjects', {
    records: records.map(record => ({ ...record, lastUpdate: later() })),
  })

/**
 * Sends the first published card as a whole, so once that card is deleted, the next call takes
 * another one. The set must still have a published card, or the record would go out without an id.
 */
const correct = async (device: Device, topic: Topic, changes: Partial<Card>) => {
  const [card] = await cardsOf(device, topic)
  await save(device, { ...card!, ...changes })
}

/**
 * The permission is written straight into the database, so learner() has to come first: without an
 * account the UPDATE would find no row.
 */
async function newAdmin(name: string) {
  const admin = await learner(name)
  const store = openStore(database())
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", admin.userId)
  await store.close()
  return admin
}

async function newSet(device: Device, name: string, front: string) {
  const topic = Topic.create({ name, parentId: '-100', type: 4, appId })
  const own = (await device.call('addNewTopicServer', { topic }))!
  const card = Card.create({ parentId: own.id, frontText: front, backText: `of ${front}` })
  await device.call('addNewCardServer', { card })
  return own
}

/**
 * The owner marks the set as waiting, then the administrator approves it as found in the list of
 * waiting sets. All fields of the given topic are sent, so it has to be up to date. After a
 * change, an approved set takes the same steps again.
 */
async function share(device: Device, admin: Device, topic: Topic) {
  await save(device, { ...topic, status: TopicStatus.waiting })
  const folders = { folderId: '-100', openedId: '-100', appId, before: -1 }
  const waiting = await admin.call('getTopicsWaitingStatus', folders)
  const shared = waiting.find(({ id }) => id === topic.id)!
  expect(await admin.call('approveTopic', { userId: admin.userId, topic: shared })).toBe(1)
}

/**
 * The search has to match exactly one shared set. Importing a second time brings the earlier copy
 * up to date, which is why tests can drop the second answer and go on reading the first.
 */
async function importSet(device: Device, search: string) {
  const source = SetSource.here
  const found = await device.call('getImportCardSets', { search, source, isAuthorized: false })
  expect(found).toHaveLength(1)
  const asked = { userId: device.userId, source, search: '', set: Topic.copy(found[0]!, { appId }) }
  return (await device.call('getImportCardsetContent', asked))!
}

async function ask(device: Device, topic: Topic, content: string) {
  const [card] = await cardsOf(device, topic)
  const entry = { appId, parentId: discussedAs(card!), userId: device.userId, content }
  await device.call('insert', { discussion: Discussion.create({ ...entry, type: TalkType.card }) })
  return entry.parentId
}

const askers = async (device: Device) =>
  (await noticesOf(device)).map(({ senderId }) => senderId).sort()

test('whoever shared the set that a pupil has hears of questions, and sees the card although they have removed it', async () => {
  const admin = await newAdmin('sets-admin')
  const [tess, omar] = [await learner('sets-tess'), await learner('sets-omar')]
  const [ann, ben, eve] = [
    await learner('sets-ann'),
    await learner('sets-ben'),
    await learner('sets-eve'),
  ]
  await share(tess, admin, await newSet(tess, 'Minerals', 'quartz'))
  const adapted = await importSet(omar, 'minerals')
  await correct(omar, adapted, { backText: 'SiO2' })
  // Words can be so long that only their ends differ.
  const description = ['b', 'c'].map(end => 'a'.repeat(200) + end).join(' ')
  // The new name also keeps the search for 'minerals' down to one result once Omar's set is
  // shared.
  await save(omar, { ...adapted, name: 'Stones', description })
  // Read anew because share() sends every field, and the older object still has the old name.
  const [stones] = await omar.call('getTopicByIds', { ids: [adapted.id!] })
  await share(omar, admin, stones!)

  await ask(ann, await importSet(ann, 'minerals'), 'Is it hard?')
  // Ann copied straight from Tess, so Omar hears nothing. Ben copies Omar's adaptation of Tess's
  // set, so after his question both have heard of him.
  expect([await askers(tess), await askers(omar)]).toEqual([[ann.userId], []])
  const copy = await importSet(ben, 'stones')
  const discussed = await ask(ben, copy, 'Why is that so?')
  const both = [ann.userId, ben.userId].sort()
  expect([await askers(tess), await askers(omar)]).toEqual([both, [ben.userId]])

  const seenBy = async (device: Device) =>
    (await device.call('getCard', { id: discussed }))?.backText
  const [first] = await tess.call('getTopics', {
    ownerId: tess.userId,
    parentId: '-100',
    since: -1,
  })
  await correct(tess, first!, { status: Status.deleted })
  await correct(omar, adapted, { status: Status.deleted })
  expect(await Promise.all([tess, omar, ben].map(seenBy))).toEqual(['SiO2', 'SiO2', 'SiO2'])
  expect(await seenBy(eve)).toBeFalsy()
  // What a pupil has written into the card isn't shown to others.
  await correct(ben, copy, { backText: 'my secret' })
  // Neither Ben's new text nor Omar's 'SiO2' is given here, but Tess's wording, which Ann's
  // untouched copy still has.
  expect(await seenBy(omar)).toBe('of quartz')
})

test('of a pupil with very many copies of a removed card, one is read', async () => {
  const store = openStore(database())
  const tables = await createTables(store)
  const [id, userId] = ['4000000000000001', 'sets-greedy']
  const copied = copiedFrom(Card.create({ id, frontText: 'quartz' }))
  const copies = Array.from({ length: 100 }, (_, copy) =>
    Card.create({ ...copied, id: `copy ${copy}`, parentId: '7', userId }),
  )
  await tables.cards.save(copies, Date.now())
  const comment = { id: 'sets-comment', parentId: id, userId, type: 1, content: 'Why?', image: '' }
  await store.put('Discussion', { ...comment, createdTime: 1 })
  const reading = [vi.spyOn(store, 'all'), vi.spyOn(store, 'lists')]
  expect(await removedCard(id, userId, { store, tables })).toMatchObject({ frontText: 'quartz' })
  // Each recorded result stands for the rows of one read, so the sum counts rows and not queries.
  // Reading all the copies would give at least 100.
  const read = await Promise.all(reading.flatMap(({ mock }) => mock.results.map(one => one.value)))
  // That there is one, and the card itself.
  expect(read.flat()).toHaveLength(2)
  await store.close()
})

test('whoever writes much about a removed card keeps nobody from seeing it', async () => {
  const store = openStore(database())
  const tables = await createTables(store)
  const [id, userId] = ['4000000000000002', 'sets-modest']
  const copy = copiedFrom(Card.create({ id, frontText: 'opal' }))
  await tables.cards.save([Card.create({ ...copy, id: 'opal', parentId: '7', userId })], Date.now())
  const comment = { parentId: id, type: 1, content: 'Why?', image: '' }
  await store.put('Discussion', { ...comment, id: 'modest', userId, createdTime: 1 })
  // Times 2 to 49 make 48 entries, all newer than the one by the pupil who has the copy. A search
  // that looked at a few of the newest entries would not get to it.
  for (let createdTime = 2; createdTime < 50; createdTime++) {
    const own = { id: `talkative ${createdTime}`, userId: 'sets-talkative', createdTime }
    await store.put('Discussion', { ...comment, ...own })
  }
  expect(await removedCard(id, userId, { store, tables })).toMatchObject({ frontText: 'opal' })
  await store.close()
})

test('a removed card is also found where a pupil has two copies, and has changed the first', async () => {
  const store = openStore(database())
  const tables = await createTables(store)
  const [id, userId] = ['4000000000000003', 'sets-twice']
  const copied = copiedFrom(Card.create({ id, frontText: 'topaz' }))
  const copy = Card.create({ ...copied, id: 'sets-changed', parentId: '7', userId })
  await tables.cards.save([{ ...copy, frontText: 'my secret' }], Date.now())
  const comment = { id: 'sets-twice', parentId: id, userId, type: 1, content: 'Why?', image: '' }
  await store.put('Discussion', { ...comment, createdTime: 1 })
  const seen = () => removedCard(id, userId, { store, tables })
  expect(await seen()).toBe(undefined)
  // Saved under another id and in another set, while the first copy stays changed, so the search
  // has to go on past that one.
  await tables.cards.save([{ ...copy, id: 'sets-untouched', parentId: '8' }], Date.now())
  expect(await seen()).toMatchObject({ frontText: 'topaz' })
  await store.close()
})

test('a removed card comes back to a pupil who has used it on a device that was offline', async () => {
  const admin = await newAdmin('removed-admin')
  const [tess, ann] = [await learner('removed-tess'), await learner('removed-ann')]
  const rocks = await newSet(tess, 'Rocks', 'basalt')
  for (const frontText of ['chalk', 'slate', 'coral', 'flint']) {
    await tess.call('addNewCardServer', { card: Card.create({ parentId: rocks.id, frontText }) })
  }
  await share(tess, admin, rocks)
  const copy = await importSet(ann, 'rocks')
  const { userId } = ann
  // Four names for five cards: basalt, chalk, slate and coral in the order they were added, with
  // flint left over. Tess's list is cut at four as well, so both lists have to come in that order.
  const [practised, noted, marked, late] = (await cardsOf(ann, copy)).map(({ id }) => id!)
  const gone = await cardsOf(tess, rocks)
  await save(tess, ...gone.slice(0, 4).map(card => ({ ...card, status: Status.deleted })))
  await share(tess, admin, rocks)
  await importSet(ann, 'rocks')
  const left = async () => (await cardsOf(ann, copy)).map(({ frontText }) => frontText).sort()
  expect(await left()).toEqual(['flint'])

  const answered = { history: [1], answerTimes: [Date.now()] }
  await ann.call('updateCardProgress', { records: [ann.progress(practised!, answered)] })
  const own = { userId, appId, lastUpdate: later() }
  const note = Note.create({ ...own, id: noted, cardId: noted, noteContent: 'Hard' })
  await ann.call('updateObjects', { records: [note] })
  const marks = { id: copy.id, parentId: copy.id, cardBookmarks: [marked!] }
  await ann.call('updateMyCardData', { records: [MyCardData.create({ ...own, ...marks })] })
  // Practice, a note and a bookmark have each brought one card back. Coral stays away, since
  // nothing was done with it.
  expect(await left()).toEqual(['basalt', 'chalk', 'flint', 'slate'])

  // What she deletes herself stays away.
  await correct(ann, copy, { status: Status.deleted })
  // The first card listed, meant to be basalt, has just been deleted by Ann. Practising it again
  // doesn't undo that, and 4 cards less 1 are 3.
  await ann.call('updateCardProgress', {
    records: [ann.progress(practised!, { history: [1, 1], answerTimes: [1, 2] })],
  })
  expect(await left()).toHaveLength(3)
  // With the whole set deleted, practising coral brings nothing back. The other three are still
  // listed, since their own status has not changed.
  await save(ann, { ...copy, status: Status.deleted })
  await ann.call('updateCardProgress', { records: [ann.progress(late!, answered)] })
  expect(await left()).toHaveLength(3)
})

test('a new field of cards is no change by those who have copied them', async () => {
  const admin = await newAdmin('fields-admin')
  const [tess, ann, ben] = [
    await learner('fields-tess'),
    await learner('fields-ann'),
    await learner('fields-ben'),
  ]
  const clouds = await newSet(tess, 'Clouds', 'cirrus')
  await share(tess, admin, clouds)
  const copies = [await importSet(ann, 'clouds'), await importSet(ben, 'clouds')]
  // As if the field were a new one.
  const names: string[] = written as never
  // Lengthens the very array that copy-set exports, after both copies were made without the field.
  names.push('typeOfWord')
  await correct(ben, copies[1]!, { typeOfWord: 'mine' })
  await correct(tess, clouds, { typeOfWord: 'noun' })
  await share(tess, admin, clouds)
  await importSet(ann, 'clouds')
  await importSet(ben, 'clouds')
  // Taken off before the expectations, so that a failing one can't leave the field in the shared
  // list.
  names.pop()
  // Ann never set the field and gets the author's 'noun', while Ben's own 'mine' outlasts the
  // import.
  expect(await cardsOf(ann, copies[0]!)).toMatchObject([{ typeOfWord: 'noun' }])
  expect(await cardsOf(ben, copies[1]!)).toMatchObject([{ typeOfWord: 'mine' }])
})
