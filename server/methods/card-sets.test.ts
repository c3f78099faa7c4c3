import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addTable, buildDatabase } from '../../content/packing/database'
import { Card, CardData, Topic } from '../../shared/records'
import { SetSource, TopicStatus } from '../../shared/records/codes'
import { fieldsHeader } from '../../shared/wire/headers'
import { refusals } from '../../shared/wire/refusals'
import { databasePlans } from '../../src/storage/databases'
import { startServer } from '../http/server'
import { outsideSources } from '../outside/outside-sources'
import { openStore } from '../store/open-store'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'
import { startOutsideSource } from '../testing/outside-source'

/**
 * The folder is made while the module loads; the three variables below get their values in
 * beforeAll, so only hooks, tests and helpers called by them may use them.
 */
const folder = mkdtempSync(join(tmpdir(), 'card-sets-'))
let data: Awaited<ReturnType<typeof emptyDatabase>>
let outside: Awaited<ReturnType<typeof startOutsideSource>>
let server: Awaited<ReturnType<typeof startServer>>

/**
 * "River stories" begins with the same letters as "Rivières" but holds a passage, so a search for
 * "riv" also tests that sets with passages are left out.
 */
const rivers = { id: '4600000000000001', parentId: '46', name: 'Rivières', totalCardNum: 2 }
const texts = { id: '4600000000000005', parentId: '46', name: 'River stories', totalCardNum: 1 }
const lakes = { ...rivers, id: '4600000000000007', name: 'Lakes' }
const talks = { ...texts, id: '4600000000000009', name: 'Talks at a lake' }

beforeAll(async () => {
  const bytes = buildDatabase(database => {
    // Editions differ in what topics list: where their cards are, or the cards themselves.
    const topics = [
      ...[rivers, texts].map(topic => Topic.create({ ...topic, childIds: [topic.id] })),
      Topic.create({ ...lakes, childIds: ['21', '22'] }),
      Topic.create({ ...talks, childIds: ['23'] }),
    ]
    // Topic 46 is the parent of all four sets. Its name is searched with theirs, which is why "RIV
    // geo" finds "Rivières".
    addTable(database, 'Topic', Topic, [...topics, Topic.create({ id: '46', name: 'Geography' })])
    // Nile is stored before Rhine but has the higher orderIndex, so a copy that followed the
    // stored order would fail the first test. Cards 13 and 23 have hasChild set, which makes their
    // sets ones with passages.
    addTable(database, 'Card', Card, [
      Card.create({ id: '12', parentId: rivers.id, frontText: 'Nile', orderIndex: 2 }),
      Card.create({ id: '11', parentId: rivers.id, frontText: 'Rhine', orderIndex: 1 }),
      Card.create({ id: '13', parentId: texts.id, hasChild: 1 }),
      Card.create({ id: '21', parentId: lakes.id, frontText: 'Victoria', orderIndex: 1 }),
      Card.create({ id: '22', parentId: lakes.id, frontText: 'Baikal', orderIndex: 2 }),
      Card.create({ id: '23', parentId: talks.id, hasChild: 1, childIds: ['24'] }),
      Card.create({ id: '24', parentId: '23', frontText: 'Who speaks?' }),
    ])
    addTable(database, 'CardData', CardData, [])
  })
  // The content file has to be in place before the server starts with this folder as its
  // appFolder.
  mkdirSync(join(folder, 'content'))
  writeFileSync(join(folder, 'content', databasePlans.content.file), bytes)
  data = await emptyDatabase()
  outside = await startOutsideSource()
  // Port 0 lets the system choose a free port, which devices learn from server.address. The
  // settings of the local outside source keep the tests from asking the real service.
  server = await startServer({
    port: 0,
    database: data.database,
    appFolder: folder,
    outsideSources: outsideSources(outside.settings),
  })
})
// The server is closed first, since it still uses the database, the folder and the outside source
// until then.
afterAll(async () => {
  await server.close()
  await outside.close()
  data.remove()
  rmSync(folder, { recursive: true })
})

/**
 * Counts over all tests, as they share one database and each name is signed up once.
 */
let learners = 0
async function newLearner() {
  const device = new Device(server.address)
  await device.signUp(`importer_${++learners}`)
  return device
}

/**
 * Writes straight to the database through a second store while the server runs, so the learner has
 * to be signed up already.
 */
async function makeAdmin(id: string) {
  const store = openStore(data.database)
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", id)
  await store.close()
}

/**
 * With byAccount the search is the name of an account at the other service, otherwise words to
 * look for in all sets.
 */
const find = (device: Device, search: string, source: number = SetSource.here, byAccount = false) =>
  device.call('getImportCardSets', { search, source, isAuthorized: byAccount })

/**
 * Of the set, the server reads importedId and appId; everything else it looks up itself. A topic
 * with just an importedId is therefore enough here.
 */
const fetchSet = (device: Device, set: Topic, source: number = SetSource.here) =>
  device.call('getImportCardsetContent', {
    userId: device.userId,
    source,
    search: '',
    set: Topic.copy(set, { appId }),
  })

/**
 * Copies are put under the parent -100, so this lists them along with other topics the learner has
 * there.
 */
const ownTopics = (device: Device) =>
  device.call('getTopics', { ownerId: device.userId, parentId: '-100', since: -1 })

test('finds sets of the content by how words begin, and copies one only once', async () => {
  const ann = await newLearner()
  // The ending " vek" is what the app adds to a search, and is cut off again. Accents and capitals
  // make no difference, and each word may be just a beginning.
  for (const search of ['rivieres vek', 'RIV geo vek']) {
    expect(await find(ann, search)).toMatchObject([{ name: 'Rivières', totalCardNum: 2 }])
  }
  // Every word has to match: "riv" would, but "x" begins no word of the set.
  expect(await find(ann, 'riv x vek')).toEqual([])
  const [set] = await find(ann, 'riv')
  // Both requests may have opened the set before either has written. The earlier copy is looked up
  // in the writing step, so the second request finds the topic of the first.
  const copies = await Promise.all([fetchSet(ann, set!), fetchSet(ann, set!)])
  expect(copies[0]).toMatchObject({ userId: ann.userId, parentId: '-100', type: 4, appId })
  expect(copies[0]!.cards.map(({ frontText }) => frontText)).toEqual(['Rhine', 'Nile'])
  expect(copies[1]!.id).toBe(copies[0]!.id)
  expect(await ownTopics(ann)).toHaveLength(1)
  expect(await find(ann, 'riv')).toMatchObject([{ isNewer: false }])

  // Who deleted the copy can have another one.
  const gone = Topic.copy(copies[0]!, { status: -1, lastUpdate: Date.now() + 1, cards: [] })
  // A deleted topic no longer counts as the copy, so the next import makes a topic with another
  // id.
  await ann.call('updateObjects', { records: [gone] })
  expect((await fetchSet(ann, set!))!.id).not.toBe(copies[0]!.id)

  // A card that was deleted or corrected in it stays so, whatever the device knows of where it is from.
  const cardsOf = async (setCopy: Topic) => {
    const asked = { parentIds: [setCopy.id!], since: new Map(), limit: -1 }
    return (await ann.call('getCardsOfParents', asked)).get(setCopy.id!) ?? []
  }
  const copy = (await fetchSet(ann, set!))!
  const [first, second] = copy.cards
  // Each round has a later lastUpdate than the one before, 2 and then 3 seconds ahead, so that its
  // changes count as newer than what is stored.
  for (const [time, headers] of [
    [2, {}],
    [3, { [fieldsHeader]: 'none' }],
  ] as const) {
    const lastUpdate = Date.now() + 1000 * time
    const deleted = { ...first!, status: -1, lastUpdate }
    const corrected = { ...second!, frontHint: 'In Africa', lastUpdate }
    await ann.call('updateObjects', { records: [deleted, corrected] }, headers)
    await fetchSet(ann, set!)
    // These are the deleted card and the corrected one. If the import took either for missing,
    // there would be a third.
    expect(await cardsOf(copy)).toHaveLength(2)
  }

  const guest = new Device(server.address)
  await expect(fetchSet(guest, set!)).rejects.toMatchObject({ code: refusals.needsAccount })
})

test('copies sets whole that list their cards, and offers none with passages', async () => {
  const device = await newLearner()
  const sets = await find(device, 'lake')
  // "Talks at a lake" matches the search as well, but its card 23 holds a passage.
  expect(sets.map(({ name }) => name)).toEqual(['Lakes'])
  const { cards } = (await fetchSet(device, sets[0]!))!
  expect(cards.map(({ frontText }) => frontText)).toEqual(['Victoria', 'Baikal'])
})

test('takes in sets of another service as plain text, private ones only for who let it in', async () => {
  const [ben, eve] = [await newLearner(), await newLearner()]
  const { quizlet } = SetSource
  const namesOf = async (device: Device) =>
    (await find(device, 'mia vek', quizlet, true)).map(({ name }) => name)
  const shown = ['Tides', 'Nothing inside']
  expect(await namesOf(ben)).toEqual(shown)

  const enter = (code: string, kind = 0) =>
    ben.call('importAuthentification', { search: 'mia', code, source: quizlet, kind })
  // A code that isn't accepted gives undefined and no access. After "abc" the same search shows
  // Ben the private set too, while Eve, in another session, finds what she found before.
  expect(await enter('wrong')).toBeUndefined()
  expect(await enter('abc')).toMatchObject({ authValue6: quizlet })
  expect(await enter('abc', 1)).toBeDefined()
  expect(await namesOf(ben)).toContain('My secret list')
  expect(await namesOf(eve)).toEqual(shown)
  // The limit of 50 is for sets found here; the 120 of the other service all come through.
  expect(await find(eve, 'tom vek', quizlet, true)).toHaveLength(120)

  const [tides] = await find(eve, 'Tides vek', quizlet)
  // The expected text has its angle brackets escaped, so a tag in a foreign card is shown as
  // letters.
  expect((await fetchSet(eve, tides!, quizlet))!.cards).toMatchObject([
    { frontText: 'ebb &lt;b&gt;', backText: 'falling', backImage: '' },
    { frontText: 'flood', backImage: 'https://example.org/flood.png' },
  ])
  // Imported again, it still has each card once.
  expect((await fetchSet(eve, tides!, quizlet))!.cards).toHaveLength(2)
  // A set that can't be opened, or has no cards for this caller, gives undefined, and no topic is
  // made.
  expect(await fetchSet(eve, Topic.create({ importedId: '3' }), quizlet)).toBeUndefined()
  expect(await fetchSet(eve, Topic.create({ importedId: '2' }), quizlet)).toBeUndefined()
  await expect(find(eve, 'mia', SetSource.courseHero)).rejects.toMatchObject({
    code: refusals.notOffered,
  })
})

/**
 * Offers a set and has it approved, giving the result of the admin's approval. It takes the first
 * topic that waits, so no other set may be waiting when it is called. The author's own try has to
 * fail with -1.
 */
async function shareSet(own: Topic, author: Device, admin: Device) {
  const records = [{ ...own, status: 3, lastUpdate: Date.now() + 1 }]
  await author.call('updateObjects', { records })
  const folders = { folderId: '-100', openedId: '-100', appId, before: -1 }
  const [waiting] = await admin.call('getTopicsWaitingStatus', folders)
  expect(await author.call('approveTopic', { userId: author.userId, topic: waiting! })).toBe(-1)
  return admin.call('approveTopic', { userId: admin.userId, topic: waiting! })
}

test('who has copied the largest sets finds and gets what is new in them', async () => {
  const [author, admin, reader] = [await newLearner(), await newLearner(), await newLearner()]
  await makeAdmin(admin.userId)
  const { userId } = reader
  const sets = []
  for (const name of ['rivers one', 'rivers two']) {
    const topic = Topic.create({ name, parentId: '-100', type: 4, appId })
    const own = (await author.call('addNewTopicServer', { topic }))!
    const add = (frontText: string) =>
      author.call('addNewCardServer', { card: Card.create({ parentId: own.id, frontText }) })
    // 34 cards of 100,000 characters make 3.4 million in each set, 6.8 million in both.
    for (let card = 0; card < 34; card++) await add('x'.repeat(100_000))
    expect(await shareSet(own, author, admin)).toBe(1)
    sets.push({ own, add })
  }
  const open = async (set: Topic) =>
    reader.call('getImportCardsetContent', { userId, set, source: SetSource.here, search: '' })
  // "rivers" is no beginning of "rivieres", so this finds just the two shared sets. Both are
  // copied before anything new is added, as otherwise nothing would be newer later.
  for (const set of await find(reader, 'rivers')) await open(set)
  for (const { add, own } of sets) {
    await add('new')
    expect(await shareSet(own, author, admin)).toBe(1)
  }
  const found = await find(reader, 'rivers')
  expect(found.map(({ isNewer }) => isNewer)).toEqual([true, true])
  // The 34 cards copied earlier stay, and the new one is added to them: 35, not 69.
  expect((await open(found[0]!))!.cards).toHaveLength(35)
})

test('everybody finds what a learner shares once it is approved, as it was then', async () => {
  const [author, admin, reader] = [await newLearner(), await newLearner(), await newLearner()]
  await makeAdmin(admin.userId)
  const topic = Topic.create({ name: 'Clouds', parentId: '-100', type: 4, appId })
  const own = (await author.call('addNewTopicServer', { topic }))!
  const add = (frontText: string) =>
    author.call('addNewCardServer', { card: Card.create({ parentId: own.id, frontText }) })
  await add('cirrus')
  const share = () => shareSet(own, author, admin)
  expect(await find(reader, 'clouds')).toEqual([])
  expect(await share()).toBe(1)

  const cardsFound = async () => {
    const sets = await find(reader, 'cloud vek')
    expect(sets).toHaveLength(1)
    const args = { setId: sets[0]!.importedId!, source: SetSource.here, ownerName: '' }
    return (await reader.call('getCardsByUserName', args)).map(({ frontText }) => frontText)
  }
  // A card added after the approval stays unseen until the set is shared and approved again.
  await add('stratus')
  expect(await cardsFound()).toEqual(['cirrus'])
  expect(await share()).toBe(1)
  expect(await cardsFound()).toEqual(['cirrus', 'stratus'])
  expect(await ownTopics(author)).toMatchObject([{ id: own.id, status: TopicStatus.shared }])

  const deleted = { ...own, status: -1, lastUpdate: Date.now() + 2 }
  await author.call('updateObjects', { records: [deleted] })
  // Deleting the author's topic also takes the approved set out of the search.
  expect(await find(reader, 'clouds')).toEqual([])
  // Another device was offline meanwhile, and brings the set back, but doesn't offer it to all again.
  const renamed = { ...own, name: 'Rain', status: TopicStatus.shared, lastUpdate: Date.now() + 3 }
  await author.call('updateObjects', { records: [renamed] })
  expect(await ownTopics(author)).toMatchObject([{ name: 'Rain', status: TopicStatus.shared }])
})
