/*
 * Sends a running service more than it should accept, such as swollen requests, guessed passwords,
 * repeated votes and heaps of stored text, and expects that the sender is refused while others go
 * on working. `useService` provides the database and the devices: `guest` has no account,
 * `learner` is signed in. Most tests use `device.call`; raw sockets serve where headers, unread
 * replies or half-sent bodies matter. `openStore(database())` prepares rows that would take too
 * many calls, or looks at what was kept. Each test has learners of its own, and closes the stores
 * that it opens.
 */
import { once } from 'node:events'
import { connect, type Socket } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import { expect, inject, test, vi } from 'vitest'
import { addTable } from '../../content/packing/database'
import { newUuid } from '../../shared/basics/uuid'
import {
  Card,
  CardUserStatistic,
  DeviceInfo,
  Discussion,
  MyCardData,
  Profile,
  Topic,
  UserInfo,
} from '../../shared/records'
import { TopicStatus } from '../../shared/records/codes'
import { requestHeader, sessionHeader } from '../../shared/wire/headers'
import { refusals } from '../../shared/wire/refusals'
import { writeRequest } from '../../shared/wire/wire'
import { Caller } from '../callers/caller'
import { Quota } from '../callers/quota'
import { RateLimits } from '../callers/rate-limits'
import { cards } from '../methods/topics'
import { openStore } from '../store/open-store'
import { createTables } from '../store/tables'
import { appId, type Device } from '../testing/device'
import { allDelivered } from '../testing/notices'
import { useService } from '../testing/service'

/**
 * Card 12 is the only one in the content, which the test of shared statistics relies on: ids such
 * as 13 are unknown there.
 */
const { database, guest, learner, noticesOf } = useService(content => {
  addTable(content, 'Topic', Topic, [])
  addTable(content, 'Card', Card, [Card.create({ id: '12' })])
})

/**
 * These compare the code alone, so that the wording of a refusal can change without breaking a
 * test.
 */
const impossible = expect.objectContaining({ code: refusals.impossible })
const needsAccount = expect.objectContaining({ code: refusals.needsAccount })
const notAllowed = expect.objectContaining({ code: refusals.notAllowed })
/** On a busy machine, what happens during a transaction may take longer than one can usually be still. */
const allowStillness = 'SET LOCAL idle_in_transaction_session_timeout = 0'

test('a short request that repeats itself fills no disk and keeps nobody waiting', async () => {
  const device = await learner('ann-smith')
  const { userId } = device
  const long = Card.create({ frontText: 'x'.repeat(100_000), parentId: '7' })
  // All 1000 entries are one and the same object. Unfolded they would be 100 million characters,
  // far more than the sender had to write.
  const cards = new Map(Array.from({ length: 1000 }, (_, index) => [String(index), long]))
  await expect(device.call('addNewCardServers', { cards })).rejects.toEqual(impossible)

  const ids = Array.from({ length: 20_000 }, (_, index) => String(index))
  const counts = { userId, appId, topicId: '7', correctIds: new Map([['0', ids]]) }
  // The same trick with lists: 1000 references to one record with 20,000 ids make 20 million ids.
  const counted = new Array(1000).fill(CardUserStatistic.create(counts))
  await expect(device.call('updateCardUserStatistics', { counted })).rejects.toEqual(impossible)
  // Here each list holds a single id, but there are 20,000 lists. A limit for the length of one
  // list wouldn't notice, so the sum has to be limited as well.
  const correctIds = new Map(ids.map(id => [id, ['12']]))
  const scattered = [CardUserStatistic.create({ ...counts, correctIds })]
  await expect(device.call('updateCardUserStatistics', { counted: scattered })).rejects.toEqual(
    impossible,
  )

  const endless: unknown[] = []
  // The array contains itself 250,000 times, so code that simply walks through it would never
  // finish. A guest sends it and hears `impossible`, not `needsAccount`, which shows that the
  // shape is checked before the account.
  for (let times = 0; times < 250_000; times++) endless.push(endless)
  const records = [endless] as never
  await expect(guest().call('updateObjects', { records })).rejects.toEqual(impossible)
})

test('nobody decides alone what all have answered', async () => {
  const device = await learner('olaf-offline')
  const { userId } = device
  const count = (cardId: string) =>
    CardUserStatistic.create({
      userId,
      appId,
      topicId: '7',
      answerNum: 1,
      correctNum: 1,
      correctIds: new Map([['0', [cardId]]]),
    })
  const invented = ['4600000000000007', '13']
  // The three ids take turns, so card 12 gets 334 of the 1000 answers, at the indexes 0, 3, 6 and
  // so on to 999.
  const counted = Array.from({ length: 1000 }, (_, index) => count(['12', ...invented][index % 3]!))
  await device.call('updateCardUserStatistics', { counted })
  const asked = { userId, topicId: '7', appId, since: -1 }
  // The learner's own statistics keep all 1000 answers, since they concern nobody else.
  expect(await device.call('getCardUserStatistics', asked)).toMatchObject([{ answerNum: 1000 }])
  const cardIds = ['12', ...invented]
  // Of the 334 answers to card 12 only 20 enter the statistics that all share, and the two
  // invented cards have no entry at all.
  expect(await device.call('getCardStatistics', { cardIds })).toMatchObject([{ corrects: 20 }])
  await device.call('updateCardUserStatistics', { counted })
  // Sending everything a second time adds nothing: what one learner contributes to a card stays at
  // 20.
  expect(await device.call('getCardStatistics', { cardIds })).toMatchObject([{ corrects: 20 }])
})

test('new passwords are counted as sign-ins are, and long lists and requests of guests refused', async () => {
  const device = await learner('dora-dean')
  const { userId: id } = device
  const change = (password: string) =>
    device.call('updateUserInfor', { user: UserInfo.create({ id, password }), fromEditor: true })
  // Ten changes pass and the eleventh is refused. They run one after the other, so that the count
  // is exact.
  for (let n = 0; n < 10; n++) await change(`no. ${n}`)
  const tooMany = expect.objectContaining({ code: refusals.tooManyAttempts })
  await expect(change('no. 10')).rejects.toEqual(tooMany)

  // One more than the 3000 ids that the last test sends, which do reach their method.
  const ids = Array.from({ length: 3001 }, (_, index) => String(index))
  await expect(device.call('getCardStatistics', { cardIds: ids })).rejects.toEqual(impossible)
  // The list has a single entry, so it is the size of the request that counts here, not the number
  // of ids.
  const long = guest().call('getTopicProgressByIds', { ids: ['x'.repeat(4_000_000)] })
  await expect(long).rejects.toEqual(impossible)
})

// Needs a database where several connections hold transactions at the same time, so it runs with
// PostgreSQL only.
test.runIf(inject('postgres'))('changes that wait take the database from nobody else', async () => {
  const [busy, other] = [await learner('busy-bee'), await learner('calm-carl')]
  const store = openStore(database())
  const change = (device: Device) =>
    device.call('updateCardProgress', { records: [device.progress('7')] })
  const changes = await store.write(async () => {
    await store.define(allowStillness)
    // Until this ends, nobody else changes what this learner has.
    await store.nextMark(busy.userId)
    // Not awaited here: these calls need the mark that this transaction holds, so waiting for them
    // inside it would never end.
    const waiting = Array.from({ length: 30 }, () => change(busy))
    await setTimeout(500)
    // Has to finish while the 30 others are still waiting. If each of them kept a connection, none
    // would be left for this learner and the test would hang.
    await change(other)
    return { waiting }
  })
  // The transaction has ended by now, so the waiting changes go through. None may have failed
  // because of the delay.
  await Promise.all(changes.waiting)
  await store.close()
})

test.runIf(inject('postgres'))('nobody waits for what others are still changing', async () => {
  const [busy, friend, reader] = [
    await learner('busy-beth'),
    await learner('friendly-fred'),
    await learner('reading-rita'),
  ]
  // Each writer gets an address of its own further down, so that limits for one address play no
  // part.
  const writers = await Promise.all(Array.from({ length: 12 }, (_, n) => learner(`writer-${n}`)))
  const card = '4600000000000107'
  const write = (device: Device, parentId: string, from: string) => {
    const entry = { appId, parentId, content: 'Hi', type: 2, userId: device.userId }
    const discussion = Discussion.create(entry)
    return device.call('insert', { discussion }, { 'X-Forwarded-For': from })
  }
  // The busy learner joins this discussion beforehand, so that what the friend writes there later
  // concerns them.
  await write(busy, '4600000000000106', '203.0.113.50')
  const store = openStore(database())
  const changes = await store.write(async () => {
    await store.define(allowStillness)
    // Holds two marks at once: that of the busy learner and that of the discussion about the card.
    // Whoever needs one of them has to wait until the transaction ends.
    for (const clock of [busy.userId, `talk ${card}`]) await store.nextMark(clock)
    // Those who turn to a learner who saves something long.
    await friend.call('addFriends', { userId: friend.userId, friendId: busy.userId })
    // Awaited inside the transaction, as is the friendship before it. If either needed the mark of
    // the busy learner, the test would stand still here.
    await write(friend, '4600000000000106', '203.0.113.51')
    // More than there are connections.
    const waiting = writers.map((device, index) => write(device, card, `203.0.113.${index}`))
    await setTimeout(500)
    // Reading neither waits for the 12 writers nor shows their entries, since none of these is
    // committed yet.
    expect(await reader.call('getDiscussionsNumber', { parentId: card })).toBe(0)
    return { waiting }
  })
  await Promise.all(changes.waiting)
  await store.close()
})

test('only calls and files may be long', async () => {
  const { hostname, port } = new URL(guest().address)
  for (const path of ['/elsewhere', '/web/uploadmedia', '/tavrin/live']) {
    const socket = connect(Number(port), hostname)
    // Announces 5.9 million bytes but sends one. The reply must therefore follow from the headers
    // alone; a service that waited for the body wouldn't answer, and `once` would wait in vain.
    socket.write(`POST ${path} HTTP/1.1\r\nHost: x\r\nContent-Length: 5900000\r\n\r\n7`)
    const [reply] = await once(socket, 'data')
    expect(String(reply), path).toMatch(/^HTTP\/1.1 413/)
    socket.destroy()
  }
})

test('an id that no index can hold is refused, or kept', async () => {
  const device = await learner('bob-brown')
  const { userId } = device
  // 500 ids of 36 characters make 18,000. They are random because a repeated letter could be
  // compressed until it fits into an index.
  const id = Array.from({ length: 500 }, () => crypto.randomUUID()).join('')
  const records = [MyCardData.create({ id, userId })]
  const { status } = await device.post(writeRequest('/', 'updateMyCardData', { records }))
  // Only the HTTP status is checked, so the test leaves open what becomes of the record, as long
  // as the service doesn't fail.
  expect(status).toBe(200)
})

test('strangers lock nobody out of a device that they used before, nor a school by its logins', async () => {
  const account = 'lara-lane'
  const { userId } = await learner(account)
  // A session consists of an id and, after the dot, a name for the device. Here both are new each
  // time, while `phone` changes only the id and so remains the same device.
  const newDevice = () => `${newUuid()}.${newUuid()}`
  const signIn = (name: string, password: string, from: string, session = newDevice()) =>
    guest().call('signIn', { session, account: name, password, appId }, { 'X-Forwarded-For': from })
  const isIn = { loginResult: 0 }
  const phone = () => `${newUuid()}.the phone of lara`
  expect(await signIn(account, `of ${account}`, '198.51.100.1', phone())).toMatchObject(isIn)
  const store = openStore(database())
  // An attempt is kept as the time at which it is all forgotten: the further ahead, the less room
  // is left. Writing that time directly saves the many failed sign-ins that would lead to it.
  const useUp = (name: string, periodMs: number) =>
    store.put('Attempt', { name, forgottenAt: Date.now() + periodMs }, 'name')
  await useUp(`passwords of ${userId}`, 480 * 60_000)
  const tooMany = expect.objectContaining({ code: refusals.tooManyAttempts })
  // Even the right password is refused now, since the limit for the account applies to devices
  // that are new to it.
  await expect(signIn(account, `of ${account}`, '203.0.113.99')).rejects.toEqual(tooMany)
  // Account, password and address are those of the refused call. Only the device, which signed in
  // before, makes the difference.
  expect(await signIn(account, `of ${account}`, '203.0.113.99', phone())).toMatchObject(isIn)
  // Forgets all counts, so that the part about the school starts from nothing.
  await store.run('DELETE FROM Attempt')

  const school = '198.51.100.7'
  // Names without an account use up nothing for the address: all 250 are answered with the result
  // of the sign-in, and none with `tooManyAttempts`.
  for (let time = 0; time < 250; time++) {
    expect(await signIn(`invented-${time}`, 'guess', school)).toMatchObject({ loginResult: 2 })
  }
  // Somebody guesses at other accounts there.
  await useUp(`passwords from ${school}`, 50 * 60_000)
  const first = { name: `first passwords from ${school}`, forgottenAt: Date.now() + 60 * 60_000 }
  await store.put('Attempt', first)
  // Right passwords get in although the address has hardly any room left, and the row for first
  // passwords must be exactly the same afterwards: success costs nothing.
  for (let pupil = 0; pupil < 3; pupil++) {
    expect(await signIn(account, `of ${account}`, school)).toMatchObject(isIn)
  }
  const sql = 'SELECT * FROM Attempt WHERE name = ?'
  expect(await store.first(sql, first.name)).toEqual(first)
  // Wrong passwords do count. Two more are answered as wrong, and the third is refused without an
  // answer about the password.
  for (let time = 0; time < 2; time++) {
    expect(await signIn(account, 'guess', school)).toMatchObject({ loginResult: 3 })
  }
  await expect(signIn(account, 'guess', school)).rejects.toEqual(tooMany)
  await store.close()
})

test('guesses that come at the same time from many addresses find no more room than others', async () => {
  const account = 'nora-north'
  const { userId } = await learner(account)
  const store = openStore(database())
  // There is room for one more.
  const forgottenAt = Date.now() + 475 * 60_000
  await store.put('Attempt', { name: `passwords of ${userId}`, forgottenAt }, 'name')
  await store.close()
  // Each guess comes from an address of its own, so only the count for the account can stop them.
  const guesses = Array.from({ length: 12 }, (_, index) => {
    const args = { session: `${newUuid()}.phone`, account, password: 'guess', appId }
    return guest().call('signIn', args, { 'X-Forwarded-For': `203.0.113.${index}` })
  })
  const outcomes = await Promise.allSettled(guesses)
  // A wrong guess that was checked still fulfils, with a result that says so; a refused one
  // rejects. Fulfilled calls are therefore the guesses that were really tried.
  const tried = outcomes.filter(({ status }) => status === 'fulfilled')
  // So many are checked at the same time.
  expect(tried.length).toBeLessThanOrEqual(3)
})

test('one person has one vote, before and after signing in, and under invented names', async () => {
  const ann = await learner('ann-miller')
  const insert = { appId, parentId: appId, content: 'Hi', type: 1, userId: ann.userId }
  const id = await ann.call('insert', { discussion: Discussion.create(insert) })
  const itemId = '4600000000000002'
  const bob = await learner('bob-miller')
  // Rates and likes in the name of the given id, from the same device, and returns who likes the
  // entry now.
  const vote = async (userId: string, stars: number) => {
    await bob.call('rate', { stars, itemId, userId })
    return bob.call('like', { discussion: Discussion.create({ id, userId }) })
  }
  await vote(bob.userId, 2)
  const session = `${newUuid()}.phone`
  const { userId } = bob
  await bob.call('logOut', { session, userId })
  // Turns the device into a guest with a new session and an id that belongs to no account.
  Object.assign(bob, { session, userId: newUuid() })
  // Before signing in nobody can know that both are one person, so the like of the guest stands
  // beside that of the account.
  expect(await vote(bob.userId, 3)).toHaveLength(2)
  await bob.signIn('bob-miller')

  const counted = () => bob.call('getItemInfos', { itemIds: [itemId] })
  // Signing in joins the two: one rating remains, and it is the 2 stars of the account, not the 3
  // of the guest.
  expect(await counted()).toMatchObject([{ ratingNum: 1, rating: 2 }])
  // A signed-in caller votes as themselves, whatever id they send. A second like takes the first
  // one back, hence the empty list, and the next call sets it again.
  expect(await vote(newUuid(), 4)).toEqual([])
  expect(await vote(newUuid(), 5)).toEqual([userId])
  // The rating was replaced twice, by 4 and then by 5 stars, and is still a single one.
  expect(await counted()).toMatchObject([{ ratingNum: 1, rating: 5 }])
})

test('guests are counted a few times at each address, and leave no more than they need', async () => {
  const ann = await learner('ann-adams')
  const insert = { appId, parentId: appId, content: 'Hello', type: 1, userId: ann.userId }
  const id = await ann.call('insert', { discussion: Discussion.create(insert) })
  const itemId = '4600000000000001'
  let likes: readonly unknown[] = []
  // Five guests at one address vote. Each finds their own like in the answer, but in the end only
  // three likes and three ratings are left.
  for (let stars = 1; stars <= 5; stars++) {
    const device = guest()
    const { id: userId } = device
    await device.call('findProfiles', { userId, search: 'x' })
    await device.call('rate', { stars, itemId, userId })
    likes = await device.call('like', { discussion: Discussion.create({ id, userId }) })
    expect(likes).toContain(userId)
  }
  expect(likes).toHaveLength(3)
  expect(await guest().call('getItemInfos', { itemIds: [itemId] })).toMatchObject([
    { ratingNum: 3 },
  ])
  // One failed sign-in before the rows are counted, so that whatever the first one leaves behind
  // isn't blamed on the strangers below.
  await guest().signIn('nobody-here')
  const store = openStore(database())
  const count = async (table: string) =>
    (await store.first<{ count: number }>(`SELECT count(*) AS count FROM ${table}`))!.count
  const before = [await count('GuestSession'), await count('RequestReply')]
  for (let stranger = 0; stranger < 5; stranger++) {
    const device = guest()
    await device.call('findProfiles', { userId: device.id, search: 'x' })
    await device.signIn('nobody-here')
    await device.call('updateDeviceInfo', { device: DeviceInfo.create({ userId: device.id }) })
    // Refused although there is nothing to save: the account is asked for before the records
    // matter.
    await expect(device.call('updateObjects', { records: [] })).rejects.toEqual(needsAccount)
    const cards = new Map()
    await expect(device.call('addNewCardServers', { cards })).rejects.toEqual(needsAccount)
  }
  // Five strangers who searched, failed to sign in and sent device data have left no session and
  // no stored reply.
  expect([await count('GuestSession'), await count('RequestReply')]).toEqual(before)
  await store.close()
})

test('request ids are short, long answers are made anew, and an account has room for so much', async () => {
  const device = await learner('greta-gray')
  const card = Card.create({ frontText: 'x'.repeat(1_900_000), parentId: '-100' })
  const add = (request: string) =>
    device.call('addNewCardServer', { card }, { [requestHeader]: request })
  // 101 characters are too many for a request id. It is stored with the reply, as the query below
  // shows.
  await expect(add('x'.repeat(101))).rejects.toEqual(impossible)
  const added = await add('once')
  // The same request id gives the same card again instead of adding a second one.
  expect(await add('once')).toEqual(added)
  const store = openStore(database())
  const sql = 'SELECT length(reply) AS length FROM RequestReply WHERE owner = ? AND request = ?'
  const kept = await store.first<{ length: number }>(sql, device.userId, 'once')
  // The card has 1.9 million characters but its kept reply fewer than 100, so the reply that is
  // repeated has to be put together from the stored card.
  expect(kept!.length).toBeLessThan(100)

  const tables = await createTables(store)
  // A separate quota with room for only 3 million, so that two cards are enough to fill the
  // account.
  const quota = new Quota({ rateLimits: new RateLimits(store), store, tables }, 3_000_000)
  // Passes although it exceeds the 3 million, since stored data aren't measured at each call. The
  // same goes for the next million, with one card of 1.9 million stored.
  await quota.take(device.userId, 4_000_000)
  await quota.take(device.userId, 1_000_000)
  await add('twice')
  const noRoom = { code: refusals.noRoom }
  // With the second card 3.8 million are stored, more than the 3 million allowed, and a request of
  // this size leads to a new measurement.
  await expect(quota.take(device.userId, 2_000_000)).rejects.toMatchObject(noRoom)

  // A short request that has stored much, such as a copy of a card set, counts like a long one.
  const other = await learner('gary-gray')
  await quota.take(other.userId, 100)
  const { session, userId } = other
  // The request had 100 characters but stored 5 million. Counting these uses up what the account
  // may send unmeasured, so that even the next 100 characters lead to a measurement, which finds
  // the 3 million stored below.
  await quota.count(await Caller.of(store, { session, address: '192.0.2.1' }), 100, 5_000_000)
  const copied = { id: '4600000000001900', userId, status: 1, lastUpdate: 1, mark: 1 }
  await store.put('Card', { ...copied, frontText: 'x'.repeat(3_000_000) })
  await expect(quota.take(other.userId, 100)).rejects.toMatchObject(noRoom)

  // Whatever calls itself deleted may be long, too.
  const deleting = async () => {
    // The last argument marks what is sent as a deletion. That gives more room than usual but not
    // endless room: of 24 million characters in 12 steps, some step has to be refused.
    for (let sent = 0; sent < 12; sent++) await quota.take(device.userId, 2_000_000, true)
  }
  await expect(deleting()).rejects.toMatchObject(noRoom)
  await store.close()
})

test('no row that others have made long keeps a list from being read', async () => {
  const [ann, ...others] = await Promise.all(
    ['ann', 'bo', 'cy', 'di', 'ed', 'flo'].map(name => learner(`${name}-listed`)),
  )
  const long = 'x'.repeat(1_900_000)
  const friends = others.map(({ userId }) => userId)
  const save = ({ userId }: Device, experience: number, userName = '') => {
    const id = `${userId}_${appId}`
    return Profile.create({ id, userId, topicId: appId, userName, experience })
  }
  for (const other of others) {
    // Five names of 1.9 million characters are 9.5 million together, too much for one answer if
    // the service passed them on.
    await other.call('updateProfiles', { userId: other.userId, records: [save(other, 5, long)] })
    await other.call('addFriends', { userId: other.userId, friendId: ann!.userId })
    // Friendship is entered from both sides, so that each may see the profile of the other and
    // hear of being overtaken.
    await ann!.call('addFriends', { userId: ann!.userId, friendId: other.userId })
    const topic = Topic.create({
      name: 'My text',
      parentId: '-100',
      appId,
      status: TopicStatus.waiting,
      description: long,
    })
    await other.call('addNewTopicServer', { topic })
  }
  const { userId } = ann!
  const found = await ann!.call('getFriendProfiles', { userId, friendIds: friends, appId })
  // The names are those of the accounts, not the long ones from the devices, and the order is that
  // of `friendIds`. The experience does come from the saved profile.
  expect(found.map(({ userName, experience }) => [userName, experience])).toEqual(
    ['bo', 'cy', 'di', 'ed', 'flo'].map(name => [`${name}-listed`, 5]),
  )
  // 10 exceeds the 5 of the friends, which causes the notice. `allDelivered` has to come before
  // the check, since notices are sent after the call has returned.
  await ann!.call('updateProfiles', { userId, records: [save(ann!, 10)] })
  await allDelivered(database())
  expect((await noticesOf(others[0]!)).map(({ content }) => content.event)).toContain('overtaken')

  const store = openStore(database())
  // Gives the learner the permission directly in the table; without it the list of waiting texts
  // wouldn't be theirs to read.
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", userId)
  await store.close()
  const waiting = { folderId: '-100', openedId: '-100', appId, before: -1 }
  expect(await ann!.call('getTopicsWaitingStatus', waiting)).toHaveLength(others.length)
})

test('whoever has no room left can still delete, which makes room', async () => {
  const device = await learner('fay-full')
  const { userId } = device
  const text = 'x'.repeat(2_000_000)
  const store = openStore(database())
  const ids = Array.from({ length: 31 }, (_, index) => String(4600000000001000 + index))
  const row = { userId, parentId: '-100', status: 1, lastUpdate: 1, mark: 1, frontText: text }
  // 31 cards of 2 million characters make 62 million. They are written past the service, so that
  // nothing has counted them before the account is measured.
  for (const id of ids) await store.put('Card', { id, ...row, backText: '' })
  const card = Card.create({ frontText: text.slice(100_000), parentId: '-100' })
  const add = () => device.call('addNewCardServer', { card })
  // An account is measured only after some megabytes.
  await Promise.allSettled([add(), add(), add()])
  // Some of the three calls before may have been refused already, which is why they were only
  // settled. By the fourth the account has surely been measured.
  await expect(add()).rejects.toMatchObject({ code: refusals.noRoom })
  const gone = { userId, parentId: '-100', status: -1, lastUpdate: Date.now() }
  // The deleted cards still carry 50,000 characters each, so that the request isn't short. It has
  // to pass nevertheless, or a full account could never be emptied.
  const records = ids.map(id => Card.create({ ...gone, id, backText: text.slice(-50_000) }))
  await device.call('updateObjects', { records })
  // Counts the rows without any text: both the 2 million stored before and the 50,000 sent along
  // must be gone.
  const sql = `SELECT count(*) AS count FROM Card
    WHERE userId = ? AND status = -1 AND length(frontText) + length(backText) = 0`
  expect(await store.first(sql, userId)).toEqual({ count: ids.length })
  await store.close()
})

test('who stores very much keeps others at the address from nothing, and what is repeated is not counted', async () => {
  const device = await learner('dana-daily')
  const card = Card.create({ frontText: 'x'.repeat(1_000_000), parentId: '-100' })
  const address = '198.51.100.8'
  const from = { 'X-Forwarded-For': address }
  const add = (more = {}) => device.call('addNewCardServer', { card }, { ...from, ...more })
  const store = openStore(database())
  const dayMs = 86_400_000
  // Turns the time of forgetting into a number of megabytes. With 2000 a day each one lasts 43.2
  // seconds, so a row that ends in 80 seconds counts as 2. Rounding up makes good the time that
  // has passed since; no row means 0.
  const counted = async (name: string) => {
    const sql = 'SELECT forgottenAt FROM Attempt WHERE name = ?'
    const found = await store.first<{ forgottenAt: number }>(sql, name)
    return found ? Math.ceil(((found.forgottenAt - Date.now()) / dayMs) * 2000) : 0
  }
  for (let time = 0; time < 5; time++) {
    const { id } = guest()
    const refused = guest().call('rate', { stars: 9, itemId: '1', userId: id }, from)
    await expect(refused).rejects.toEqual(impossible)
    // With the same request id, five calls store one card. Neither the repetitions nor the refused
    // ratings may count for the address.
    await add({ [requestHeader]: 'the same' })
  }
  expect(await counted(`first megabytes of new learners at ${address}`)).toBe(0)
  for (let time = 0; time < 4; time++) await add()
  expect(await counted(`first megabytes of new learners at ${address}`)).toBe(1)
  expect(await counted(`megabytes of new learners at ${address}`)).toBe(2)

  const name = `megabytes of new learners at ${address}`
  // A minute more than a day, so that the row still counts as full while the rest of the test
  // runs.
  const full = { name, forgottenAt: Date.now() + dayMs + 60_000 }
  await store.put('Attempt', full, 'name')
  const tooMany = expect.objectContaining({ code: refusals.tooManyAttempts })
  // The next megabyte finds that there is no room, and what follows is refused.
  await add()
  for (let time = 0; time < 3; time++) await expect(add()).rejects.toEqual(tooMany)
  // What follows comes from the full address and must succeed: another learner saves a little, a
  // guest rates, and even the one who was refused can read. A refusal would reject the call and
  // fail the test.
  const other = await learner('gina-game')
  await other.call('updateCardProgress', { records: [other.progress('7')] }, from)
  await guest().call('rate', { stars: 5, itemId: '1', userId: guest().id }, from)
  await device.call('getCard', { id: '7' }, from)
  await store.close()
})

test('new accounts use up nothing that learners who were there before need', async () => {
  const [first, second, known] = [
    await learner('nina-new'),
    await learner('nick-new'),
    await learner('olga-old'),
  ]
  const address = '198.51.100.9'
  const store = openStore(database())
  const dayMs = 86_400_000
  const lastMonth = Date.now() - 30 * dayMs
  // Makes this account a month old, so that it no longer belongs to the new learners, whose room
  // is used up next.
  await store.run('UPDATE Account SET since = ? WHERE id = ?', lastMonth, known.userId)
  const name = `first megabytes of new learners at ${address}`
  await store.put('Attempt', { name, forgottenAt: Date.now() + dayMs + 60_000 })
  // A little more than 1,048,576 characters, so that a single card fills a whole megabyte.
  const card = Card.create({ frontText: 'x'.repeat(1_100_000), parentId: '-100' })
  const add = (device: Device) =>
    device.call('addNewCardServer', { card }, { 'X-Forwarded-For': address })
  // This megabyte finds that there is no room for the next.
  await add(first)
  await expect(add(second)).rejects.toMatchObject({ code: refusals.tooManyAttempts })
  // The same card from the same address passes, since an older account isn't counted with the new
  // ones.
  await add(known)
  await store.close()
})

test('whoever takes replies or sends requests bit by bit holds up nobody else at the address', async () => {
  const slow = await Promise.all(Array.from({ length: 8 }, (_, n) => learner(`slow-sam-${n}`)))
  const device = await learner('quick-quinn')
  const { hostname, port } = new URL(device.address)
  const sockets: Socket[] = []
  // `length` is what the headers announce and `body` what is really sent; a shorter body leaves
  // the request unfinished. The paused socket takes no replies, so they pile up on the side of the
  // service.
  const open = ({ session }: Device, length: number, body: string) => {
    // The service may cut these connections. Without a listener, such an error would end the test
    // run.
    const socket = connect(Number(port), hostname).on('error', () => {})
    const headers = `Host: x\r\n${sessionHeader}: ${session}\r\nContent-Length: ${length}`
    socket.write(`POST /tavrin/dataservice HTTP/1.1\r\n${headers}\r\n\r\n${body}`)
    sockets.push(socket.pause())
  }
  const card = Card.create({ frontText: 'x'.repeat(7_500_000) })
  const run = vi.spyOn(cards.getCards as unknown as { run(): unknown }, 'run')
  // Makes each reply 7.5 million characters long without storing any card.
  run.mockResolvedValue([card])
  const asked = { parentId: '7', since: undefined, limit: -1 }
  const text = writeRequest('/', 'getCards', asked)
  for (const each of slow.slice(0, 4)) {
    for (let time = 0; time < 3; time++) open(each, text.length, text)
  }
  // All 12 requests have to reach their method first; only then are there 12 long replies that
  // nobody takes.
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(12), 20_000)
  // Eight learners announce two long requests each and send one byte of them, so 16 bodies stay
  // unfinished.
  for (const each of slow) for (const length of [5_900_000, 2_400_000]) open(each, length, '7')

  const records = Array.from({ length: 300 }, (_, id) => device.progress(String(id)))
  await device.call('updateCardProgress', { records })
  // The quick learner gets through in both directions, with 300 records sent and a long reply
  // received, while all the others still hold their connections.
  expect(await device.call('getCards', asked)).toHaveLength(1)
  run.mockRestore()
  for (const socket of sockets) socket.destroy()
})

test('heaps of requests, replies and stored texts are cut short', async () => {
  const device = await learner('harry-heap')
  const { userId } = device
  const { hostname, port } = new URL(device.address)
  const socket = connect(Number(port), hostname)
  const sent = 1000
  // All requests go out at once over one connection, before any reply has been read.
  socket.write('GET /tavrin/alive HTTP/1.1\r\nHost: x\r\n\r\n'.repeat(sent))
  let answered = 0
  // Ends when the service closes the connection, as it should, or when all 1000 are answered, so
  // that the test can fail instead of hanging.
  await new Promise<void>(resolve => {
    socket.on('error', () => {}).once('close', () => resolve())
    socket.on('data', replies => {
      // One chunk can hold several replies, so the status lines in it are counted: splitting at
      // them gives one part more than there are.
      answered += String(replies).split('HTTP/1.1 204').length - 1
      if (answered === sent) resolve()
    })
  })
  expect(answered).toBeLessThan(100)

  const store = openStore(database())
  const row = { appId, userId, type: 1, content: 'x', image: '', createdTime: 1 }
  await store.put('Discussion', { ...row, id: '81', parentId: appId })
  // One transaction for all 2000 replies, which is much faster than one for each.
  await store.write(async () => {
    for (let id = 0; id < 2000; id++) {
      await store.put('Discussion', { ...row, id: `81${id}`, parentId: '81' })
    }
  })
  await store.close()
  const reply = Discussion.create({ ...row, parentId: '81' })
  // The entry has 2000 replies already, and a further one is refused.
  await expect(device.call('insert', { discussion: reply })).rejects.toEqual(notAllowed)

  const topic = await device.call('addNewTopicServer', { topic: Topic.create({ appId }) })
  const parentId = topic!.id
  for (let card = 0; card < 5; card++) {
    // The number in front makes the five texts differ, so that none can stand for another in the
    // answer. Together they have 9.5 million characters.
    const frontText = `${card} ${'x'.repeat(1_900_000)}`
    await device.call('addNewCardServer', { card: Card.create({ parentId, frontText }) })
  }
  const asked = { parentId, since: undefined, limit: -1 }
  await expect(device.call('getCards', asked)).rejects.toEqual(impossible)
})

test('a guest with many long calls delays no learner at the same address, and none is done in vain', async () => {
  const device = await learner('sara-saver')
  const ids = Array.from({ length: 3000 }, (_, index) => String(index))
  const since = new Map(ids.map(id => [id, -1]))
  const text = writeRequest('/', 'getCardsOfParents', { parentIds: ids, since, limit: -1 })
  // Only watches the method, which still does its work. The calls therefore take real time and the
  // number of them is known.
  const run = vi.spyOn(cards.getCardsOfParents as unknown as { run(): unknown }, 'run')
  const { hostname, port } = new URL(device.address)
  let answered = 0
  const sockets = Array.from({ length: 60 }, () => {
    const socket = connect(Number(port), hostname)
    // Each connection has a session of its own, so the requests look like those of 60 different
    // guests at one address.
    const headers = `Host: x\r\n${sessionHeader}: ${newUuid()}\r\nContent-Length: ${text.length}`
    socket.write(`POST /tavrin/dataservice HTTP/1.1\r\n${headers}\r\n\r\n${text}`)
    return socket.once('data', () => answered++).on('error', () => {})
  })
  await vi.waitFor(() => expect(run).toHaveBeenCalled())
  await device.call('updateCardProgress', { records: [device.progress('7')] })
  // When the learner's change is saved, fewer than 30 of the 60 guests have an answer, so it
  // didn't have to queue behind them.
  expect(answered).toBeLessThan(sockets.length / 2)

  for (const socket of sockets) socket.destroy()
  // Another call of a guest after the connections are closed. Once it is answered, the service has
  // got past those that were waiting.
  await guest().call('getCardsOfParents', { parentIds: ['1'], since: new Map(), limit: -1 })
  // Fewer than 60 runs, the last call included: requests whose connection had closed were dropped
  // before their work began.
  expect(run.mock.calls.length).toBeLessThan(sockets.length)
})
