/*
 * Tests the service from outside: one real server runs on a free port, and simulated devices send
 * it requests as the app would. All tests share that server, its database and a small packed
 * content folder, so they make fresh accounts instead of cleaning up. Where no request can bring
 * about a state, such as a locked account or messages with exact times, a test opens a second
 * store on the same database and writes the rows itself. Expected refusals are compared by their
 * codes.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addTable, buildDatabase } from '../../content/packing/database'
import { newUuid } from '../../shared/basics/uuid'
import {
  Card,
  CardData,
  CardUserStatistic,
  Course,
  DocumentInfo,
  type MessageInfo,
  MyCardData,
  News,
  Note,
  Profile,
  Topic,
  UserInfo,
  UserSetting,
} from '../../shared/records'
import { markHeader, requestHeader } from '../../shared/wire/headers'
import { type ArgumentsOf, type MethodName, methods } from '../../shared/wire/methods'
import { refusals } from '../../shared/wire/refusals'
import { readReply, type WireFailure, writeRequest } from '../../shared/wire/wire'
import { databasePlans } from '../../src/storage/databases'
import { startServer } from '../http/server'
import { openStore } from '../store/open-store'
import { everyCall } from '../testing/calls'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'

/**
 * Made while the module loads, so the path exists before the hooks run. It serves as the server's
 * appFolder, with the packed databases in its content subfolder.
 */
const folder = mkdtempSync(join(tmpdir(), 'service-'))
let data: Awaited<ReturnType<typeof emptyDatabase>>
let server: Awaited<ReturnType<typeof startServer>>

// The content and the database have to exist before the server starts. Port 0 makes the system
// pick a free port, so the address is known only afterwards.
beforeAll(async () => {
  packContent(join(folder, 'content'))
  data = await emptyDatabase()
  server = await startServer({ port: 0, database: data.database, appFolder: folder })
})
// The server is closed first, since it still uses the database and the folder that are removed
// next.
afterAll(async () => {
  await server.close()
  data.remove()
  rmSync(folder, { recursive: true })
})

/**
 * The tests on newer content ask around this time: since 999 still brings a row of 1000, since
 * 1000 no longer does.
 */
const contentTopic = { id: '4600000000000001', parentId: appId, name: 'Rivers', lastUpdate: 1000 }
const contentCard = { id: '4600000000000002', parentId: contentTopic.id, lastUpdate: 1000 }

/**
 * The last id doesn't fit into 32 bits but is still exact as a JavaScript number, so cutting it
 * anywhere on its way would show.
 */
const wordIds = ['100', '101', '1125904118670332']

/**
 * Writes the two databases of the content folder. Tables without rows are created as well, so that
 * queries on them find a table.
 */
function packContent(to: string) {
  const bytes = buildDatabase(database => {
    addTable(database, 'Topic', Topic, [Topic.create(contentTopic)])
    addTable(database, 'Card', Card, [Card.create(contentCard)])
    addTable(database, 'CardData', CardData, [])
    addTable(database, 'Course', Course, [])
    addTable(database, 'DocumentInfo', DocumentInfo, [])
    addTable(database, 'News', News, [])
  })
  // Not recursive, so it throws if the folder is already there; this function can run only once
  // per folder.
  mkdirSync(to)
  writeFileSync(join(to, databasePlans.content.file), bytes)
  const words = buildDatabase(database => {
    // The array turns into text joined by commas, so json_each reads numbers and the column holds
    // integers, not strings.
    database.exec(`CREATE TABLE Picture AS SELECT value AS mediaId FROM json_each('[${wordIds}]')`)
  })
  writeFileSync(join(to, databasePlans.vocabulary.file), words)
}

/**
 * Counting up keeps account names apart between tests, which share one database.
 */
let accounts = 0
const newAccount = () => `learner-${++accounts}`

/**
 * The default is evaluated at each call, so every call without a name makes another account.
 */
async function newLearner(account = newAccount()) {
  const device = new Device(server.address)
  await device.signUp(account)
  return device
}

/** Two devices of one account. */
async function newPair() {
  // The name is made here because both devices need it: the phone signs up with it, then the
  // laptop signs in.
  const account = newAccount()
  const phone = await newLearner(account)
  const laptop = new Device(server.address)
  await laptop.signIn(account)
  return { account, phone, laptop }
}

/**
 * Compares the code alone, so the wording of a refusal may change without breaking tests.
 */
const refusedFor = (reason: keyof typeof refusals) =>
  expect.objectContaining({ code: refusals[reason] })

/** What whoever runs the service does to an account. */
async function change(userId: string, assignment: string) {
  const store = openStore(data.database)
  await store.run(`UPDATE Account SET ${assignment} WHERE id = ?`, userId)
  await store.close()
}

test('an account is made once, and opened by its password alone', async () => {
  const account = newAccount()
  const first = new Device(server.address)
  // This name is refused with a result, not an exception, and the same device can sign up under
  // another name right after.
  expect((await first.signUp('ann'))?.loginResult).toBe(4)
  const user = await first.signUp(account)
  expect(user).toMatchObject({ loginResult: 0, account, loggedIn: true, password: undefined })
  // The account gets an id of its own and doesn't take over the one the device had as a guest.
  expect(user?.id).not.toBe(first.id)

  const second = new Device(server.address)
  // Capital letters don't make another name, so this sign-up meets the existing account.
  expect((await second.signUp(account.toUpperCase()))?.loginResult).toBe(1)
  expect((await second.signIn('nobody-here'))?.loginResult).toBe(2)
  expect((await second.signIn(account, 'guess'))?.loginResult).toBe(3)
  // None of the three failed attempts may have signed the device in.
  await expect(second.call('getUserInfoForDevice', { userId: user?.id, appId })).rejects.toEqual(
    refusedFor('needsAccount'),
  )
  expect((await second.signIn(account))?.id).toBe(user?.id)
  // The same question that a signed-in device may ask has to be refused again once its session has
  // ended.
  await second.call('logOut', { session: second.session, userId: second.userId })
  await expect(second.call('getUserInfoForDevice', { userId: user?.id, appId })).rejects.toEqual(
    refusedFor('needsAccount'),
  )
})

// Covers two changes of session: the first round tries the one from before the sign-up, the second
// the one that the sign-up gave, after signing in once more.
test('a session that somebody read before opens nothing after signing in', async () => {
  const account = newAccount()
  const device = new Device(server.address)
  const { session: read } = device
  await device.signUp(account)
  const args = { userId: device.userId, appId }
  // The list is built after the sign-up, so its second entry is the session of that moment and
  // stays the same when the device gets a new one.
  for (const old of [read, device.session]) {
    if (old !== read) await device.signIn(account)
    // A new device that is given the old session, so that nothing but the session could open the
    // account.
    const thief = Object.assign(new Device(server.address), { session: old })
    await expect(thief.call('getUserInfoForDevice', args)).rejects.toEqual(
      refusedFor('needsAccount'),
    )
  }
  // The device itself goes on with its latest session, so the refusals above don't come from a
  // lost account.
  expect(await device.call('getUserInfoForDevice', args)).toMatchObject({ account })
})

test('a password is tried a few times only, and nobody locks out others', async () => {
  const account = newAccount()
  const owner = await newLearner(account)
  const thief = new Device(server.address)
  // Sent at once, without waiting for answers: the limit has to hold for simultaneous attempts
  // too. Of 12 different guesses 10 are answered and 2 rejected.
  const tries = Array.from({ length: 12 }, (_, index) => thief.signIn(account, `guess ${index}`))
  const results = await Promise.allSettled(tries)
  expect(results.filter(({ status }) => status === 'rejected')).toHaveLength(2)
  // By now even the right password is refused here, or else a guess beyond the limit could still
  // succeed.
  await expect(thief.signIn(account)).rejects.toEqual(refusedFor('tooManyAttempts'))
  // Makes the owner's request appear to come from another address, where the failed guesses must
  // not count against it.
  const elsewhere = { 'X-Forwarded-For': '203.0.113.7' }
  const args = { session: owner.session, account, password: `of ${account}`, appId }
  expect(await owner.call('signIn', args, elsewhere)).toMatchObject({ loginResult: 0 })
})

test('a sign-in whose answer comes too late counts once, however often its device asks again', async () => {
  const account = newAccount()
  await newLearner(account)
  const thief = new Device(server.address)
  // Fixed for the whole test, so that asking again with the same password is the same request and
  // not a new attempt.
  const session = `${newUuid()}.phone`
  const guess = (password: string) =>
    thief.call('signIn', { session, account, password, appId }).then(user => user?.loginResult)
  const tooMany = refusedFor('tooManyAttempts')
  // Three equal guesses count as one. Nine different ones follow, which makes 1 + 9 = 10 and uses
  // up the limit without a refusal so far.
  for (let time = 0; time < 3; time++) expect(await guess('guess')).toBe(3)
  for (let time = 1; time < 10; time++) expect(await guess(`guess ${time}`)).toBe(3)
  // Neither does it help to ask again what was refused.
  for (let time = 0; time < 2; time++) {
    // The right password as the eleventh attempt. Asking twice shows that a repeated request
    // doesn't slip through as already counted.
    await expect(guess(`of ${account}`)).rejects.toEqual(tooMany)
  }
  // A guess that was counted before still gets its old answer, even though the limit is reached.
  expect(await guess('guess')).toBe(3)
})

test('the account can be changed, but not to a name that is taken', async () => {
  const account = newAccount()
  const device = await newLearner(account)
  const other = newAccount()
  await newLearner(other)
  const { userId: id } = device
  // Sends only the id and the changed fields over the defaults of UserInfo, so an edit of the
  // password alone also shows whether the name survives.
  const edit = (changes: Partial<UserInfo>) =>
    device.call('updateUserInfor', { user: UserInfo.create({ id, ...changes }), fromEditor: true })
  expect(await edit({ name: 'Ann', password: 'new one' })).toBe(0)
  // The name is taken, so nothing of this edit may be kept: the password stays 'new one' and
  // doesn't become 'x', as the sign-ins below show.
  expect(await edit({ account: other, password: 'x' })).toBe(1)
  const second = new Device(server.address)
  expect((await second.signIn(account))?.loginResult).toBe(3)
  expect(await second.signIn(account, 'new one')).toMatchObject({ name: 'Ann' })

  const again = { session: `${newUuid()}.phone`, account, password: 'new one', appId }
  // Session, arguments and request id are the same each time, so the second call is a repetition
  // that Receipts can answer. The function uses a device declared on the next line, which is fine
  // because it is called only later.
  const repeat = () => thief.call('signIn', again, { [requestHeader]: 'the same' })
  const thief = new Device(server.address)
  expect(await repeat()).toMatchObject({ name: 'Ann' })
  expect(await repeat()).toMatchObject({ name: 'Ann' })

  expect(await edit({ password: 'after a theft' })).toBe(0)
  // The identical request succeeded twice before, but a stored reply must not outlive the
  // password: it now gets result 3 and an empty name.
  expect(await repeat()).toMatchObject({ loginResult: 3, name: '' })
  // The device that changed the password stays signed in, so this call has to succeed.
  await device.call('getUserSetting', { userId: id, since: -1 })
  // Whoever was put out is told so, also where a guest would get something.
  const asked = [
    second.call('getUserInfoForDevice', { userId: id, appId }),
    second.call('getUserSocial', { userId: id }),
    second.call('getFriendProfiles', { userId: id, friendIds: [id], appId }),
  ]
  const needsAccount = refusedFor('needsAccount')
  // The session was opened with the former password. Falling back to a guest's answer would hide
  // from the device that it has to sign in again.
  await Promise.all(asked.map(call => expect(call).rejects.toEqual(needsAccount)))
  expect(await second.signIn(account, 'after a theft')).toMatchObject({ name: 'Ann' })
})

test('what one device answered reaches the other, however late it was told', async () => {
  const { phone, laptop } = await newPair()
  // Asks from the device's own mark, which moves on with such an answer, so the next pull brings
  // only what arrived since.
  const pull = (device: Device) =>
    device.call('getCardsProgress', {
      parentId: undefined,
      userId: device.userId,
      appId,
      since: device.mark,
    })

  // Three days ago, which is before the laptop's first pull. An answer with this time must still
  // reach it, so what is new depends on the arrival and not on lastUpdate.
  const monday = Date.now() - 3 * 86_400_000
  await laptop.call('updateCardProgress', { records: [laptop.progress('1', { boxNum: 2 })] })
  // A pull also brings back what the device sent itself.
  expect(await pull(laptop)).toHaveLength(1)
  await phone.call('updateCardProgress', { records: [phone.progress('2', { lastUpdate: monday })] })
  expect(await pull(laptop)).toMatchObject([{ cardId: '2', lastUpdate: monday }])
  // Nothing has arrived since the last pull, so the late answer isn't delivered twice.
  expect(await pull(laptop)).toEqual([])

  // The later answer sets the box, whichever came first.
  await phone.call('updateCardProgress', {
    records: [
      phone.progress('1', { boxNum: 4, lastUpdate: monday }),
      phone.progress('3', { parentId: '30' }),
    ],
  })
  // The next request covers a single topic. If it moved the mark, the phone would never be given
  // the changes in other topics.
  const { mark } = phone
  const ofTopic = await phone.call('getCardsProgress', {
    parentId: '30',
    userId: phone.userId,
    appId,
    since: -1,
  })
  expect(ofTopic).toMatchObject([{ cardId: '3' }])
  expect(phone.mark).toBe(mark)
  // Card 1 keeps box 2: the phone's box 4 arrived last but was answered on the earlier day.
  expect((await pull(phone)).map(({ cardId, boxNum }) => [cardId, boxNum])).toEqual([
    ['1', 2],
    ['2', 1],
    ['3', 1],
  ])
})

test('marks that another device changed meanwhile have to be merged first', async () => {
  const { phone, laptop } = await newPair()
  // Both devices build the same id from their common user, so they write the same row and can
  // conflict.
  const boxes = (device: Device, cardBookmarks: string[]) =>
    MyCardData.create({
      id: `${device.userId}_7`,
      userId: device.userId,
      parentId: '7',
      appId,
      cardBookmarks,
    })
  // Sends the device's mark along, by which the server can tell whether the row has changed since
  // this device last looked.
  const push = (device: Device, cardIds: string[]) =>
    device.call(
      'updateMyCardData',
      { records: [boxes(device, cardIds)] },
      { [markHeader]: device.mark },
    )
  await push(phone, ['1'])
  // The laptop hasn't yet heard of the phone's bookmark, so accepting its list would silently drop
  // card 1.
  await expect(push(laptop, ['2'])).rejects.toEqual(refusedFor('changedMeanwhile'))
  // Fetching the row also brings the laptop's mark up to date, without which the next push would
  // be refused again.
  const [known] = await laptop.call('getMyCardIdsData', {
    userId: laptop.userId,
    appId,
    since: laptop.mark,
  })
  await push(laptop, [...known!.cardBookmarks, '2'])
  // Asks for several kinds of rows in one request, each with its own mark under a number.
  const changes = await phone.call('onloadNewUserDatas', {
    userId: phone.userId,
    appId,
    since: new Map([1, 2, 3].map(table => [table, phone.mark])),
  })
  expect(changes.get(3)).toMatchObject([{ cardBookmarks: ['1', '2'] }])
  // A kind without changes is answered by an empty list and not left out.
  expect(changes.get(2)).toEqual([])
})

test('a repeated request is answered again, and not done again', async () => {
  const device = await newLearner()
  const counted = (answerNum: number) =>
    CardUserStatistic.create({
      userId: device.userId,
      topicId: '5',
      appId,
      answerNum,
      correctNum: answerNum,
      correctIds: new Map([['1', wordIds]]),
    })
  const send = (id: string, answerNum: number) =>
    device.call(
      'updateCardUserStatistics',
      { counted: [counted(answerNum)] },
      { [requestHeader]: id },
    )
  // The first request is sent twice and must count once: 3 + 4 = 7 in the total below, not 3 + 3 +
  // 4 = 10.
  await send('first', 3)
  await send('first', 3)
  await send('second', 4)
  // The id is known but the content differs, so Receipts refuses instead of giving the reply of
  // the other request.
  await expect(send('second', 5)).rejects.toEqual(refusedFor('impossible'))
  const [total] = await device.call('getCardUserStatistics', {
    userId: device.userId,
    topicId: undefined,
    appId,
    since: -1,
  })
  expect(total).toMatchObject({ answerNum: 7, correctNum: 7 })
  // Both counted requests named the same ids, and merging them leaves each id once.
  expect(total?.correctIds.get('1')).toEqual(wordIds)
  const found = await device.call('getCardStatistics', { cardIds: wordIds })
  // One for each of the two requests that were carried out; the repetition would have made it 3.
  expect(found.map(({ corrects }) => corrects)).toEqual([2, 2, 2])

  const card = Card.create({ frontText: 'one', parentId: '-100' })
  const add = () => device.call('addNewCardServer', { card }, { [requestHeader]: 'third' })
  // Carrying out the request twice would create two cards. The repetition gets the stored reply,
  // so both results are equal.
  expect(await add()).toEqual(await add())
})

test('learners keep settings, notes, profiles and days here', async () => {
  const { account, phone, laptop } = await newPair()
  const { userId } = phone
  await phone.call('updateUserSetting', {
    records: [UserSetting.create({ userId, numberQuestion: 25 })],
  })
  expect(await laptop.call('getUserSetting', { userId, since: -1 })).toMatchObject({
    numberQuestion: 25,
  })
  // With the mark of the previous answer there is nothing newer, so the settings aren't sent
  // again.
  expect(await laptop.call('getUserSetting', { userId, since: laptop.mark })).toBeUndefined()

  await phone.call('saveNote', {
    note: Note.create({ id: '9', userId, appId, cardId: '1', noteContent: 'x' }),
  })
  expect(await laptop.call('getNoteFromServer', { cardId: '1', appId, userId })).toMatchObject({
    noteContent: 'x',
  })

  const profile = Profile.create({
    id: `${userId}_${appId}`,
    userId,
    topicId: appId,
    experience: 9,
    userName: 'The administrator',
  })
  await phone.call('updateProfiles', { userId, records: [profile] })
  const stranger = await newLearner()
  // The experience is taken from the device, but the name comes from the account, so nobody can
  // appear under a name that they made up in the profile.
  expect(await stranger.call('getProfile', { userId, appId })).toMatchObject({
    experience: 9,
    userName: account,
  })

  const today = new Date().setHours(0, 0, 0, 0)
  // Tomorrow begins this early where summer time begins today.
  const tomorrow = today + 23 * 3_600_000
  // Overdue since yesterday, due today, due tomorrow and -1. Only the first two may count, hence
  // the 2 below.
  const dates = [today - 86_400_000, today, tomorrow, -1]
  const due = dates.map((reviewDate, card) => phone.progress(String(card), { reviewDate }))
  await phone.call('updateCardProgress', { records: due })
  const day = await phone.call('updateTodayCards', {
    userId,
    appId,
    midnight: today,
    day: '01/02/2026',
  })
  // The given day is used as text in the id, while the cards are counted from the midnight sent
  // with it.
  expect(day).toMatchObject({ id: `${userId}_${appId}_01/02/2026`, cardNums: 2 })
})

test('messages come page by page, newer ones with them, and none twice', async () => {
  const [sender, receiver] = [await newLearner(), await newLearner()]
  const people = { senderId: sender.userId, receiverId: receiver.userId }
  const store = openStore(data.database)
  // Writes the rows directly, because the test needs exact times: the message with time 5 is the
  // fifth.
  const send = async (first: number, last: number) => {
    for (let time = first; time <= last; time++) {
      const row = { ...people, appId, objectId: '', content: '{}', kind: 1, sendTime: time }
      await store.put('Notice', { ...row, id: await store.newId(), sentAt: time })
    }
  }
  await send(1, 12)
  const page = (cursor: string | undefined, newest: number) =>
    receiver.call('getMessageByUser', { userId: receiver.userId, cursor, newest, appId })
  const first = await page(undefined, -1)
  // The newest message comes first, so this is 12, and the page of ten reaches down to 3.
  const newest = (first!.results[0] as MessageInfo).sendTime
  expect(first?.results).toHaveLength(10)
  await send(13, 13)
  const second = await page(first?.cursor, newest)
  // Message 13 arrived after the first page, and 2 and 1 were left over from it. A page under a
  // cursor brings both kinds.
  expect(second?.results).toHaveLength(3)
  const { id } = second!.results[0] as MessageInfo
  await receiver.call('setMessageStatus', { ids: [id!], status: 2 })
  // The newest message leads a fresh list and shows the status that was just set.
  expect((await page(undefined, -1))?.results[0]).toMatchObject({ id, status: 2 })

  // 120 further messages, more than one answer holds.
  await send(14, 133)
  const known = (second!.results[0] as MessageInfo).sendTime
  const third = (await page(second?.cursor, known))!.results as MessageInfo[]
  const fourth = await page(second?.cursor, third[0]!.sendTime)
  // The newer messages come from the oldest on, at most 100 at a time: first 14 to 113, then the
  // remaining 20 up to 133. Starting from the newest would leave a gap, since the device asks on
  // from the newest time it knows.
  expect([third.length, fourth?.results.length]).toEqual([100, 20])
  await store.close()
})

test('everybody gets the content that is newer than theirs', async () => {
  const guest = new Device(server.address)
  expect(
    await guest.call('getTopics', { ownerId: undefined, parentId: appId, since: -1 }),
  ).toMatchObject([contentTopic])
  // The topic has exactly this time, and only later ones count as newer.
  expect(
    await guest.call('getTopics', { ownerId: undefined, parentId: appId, since: 1000 }),
  ).toEqual([])
  // A limit of 0 doesn't mean an empty answer: limitPage replaces it by the longest page.
  expect(
    await guest.call('getCards', { parentId: contentTopic.id, since: 999, limit: 0 }),
  ).toMatchObject([contentCard])
  // The card isn't newer than 1000, but the device names it among those it lacks, so it is sent
  // anyway.
  const cards = await guest.call('getSpecificCardsById', {
    ids: [contentCard.id],
    missingIds: [contentCard.id],
    since: 1000,
  })
  expect(cards.get(contentCard.id)).toMatchObject(contentCard)
})

test('a learner writes a topic, and everybody reads it once an administrator has approved', async () => {
  const [author, reader, admin] = [await newLearner(), await newLearner(), await newLearner()]
  // Without this permission the approval below would be refused, as it is for the author.
  await change(admin.userId, "permissions = '[1]'")
  const draft = Topic.create({
    name: 'My day',
    parentId: '-300',
    importedId: '70',
    appId,
    status: 3,
  })
  const topic = await author.call('updateTopic', {
    topic: draft,
    card: Card.create({ frontText: 'I got up.' }),
  })
  // The draft named no user; the topic belongs to whoever sent it.
  expect(topic).toMatchObject({ userId: author.userId, totalCardNum: 1 })
  expect(topic?.cards).toMatchObject([{ frontText: 'I got up.' }])
  // Until the approval others get an empty list, not a refusal.
  expect(await reader.call('getCards', { parentId: topic?.id, since: -1, limit: -1 })).toEqual([])
  const id = topic!.id!
  // An empty list under the topic's id would take away its cards, so only those who may change the
  // topic can send one.
  const list = CardData.create({ id, cardIds: [] })
  await expect(reader.call('updateObjects', { records: [list] })).rejects.toEqual(
    refusedFor('notAllowed'),
  )
  // The id belongs to a topic of the packed content, which a learner's row must not replace.
  const withOwnId = Topic.create({ id: contentTopic.id, name: 'In place of the rivers' })
  await expect(reader.call('updateObjects', { records: [withOwnId] })).rejects.toEqual(
    refusedFor('impossible'),
  )

  const waiting = await admin.call('getTopicsWaitingStatus', {
    folderId: '-300',
    appId,
    openedId: '70',
    before: -1,
  })
  expect(waiting).toMatchObject([{ id }])
  const approved = { ...waiting[0]!, parentId: '70', status: 1 }
  // Authors can't approve their own topics. This refusal is a result of -1 and not an exception.
  expect(await author.call('approveTopic', { userId: author.userId, topic: approved })).toBe(-1)
  const approve = (request: string) => {
    const args = { userId: admin.userId, topic: approved }
    return admin.call('approveTopic', args, { [requestHeader]: request })
  }
  // The same request again gets the same answer, another one finds nothing to approve.
  const answers = [await approve('first'), await approve('first'), await approve('second')]
  expect(answers).toEqual([1, 1, 0])

  const [published] = await reader.call('getTopics', {
    ownerId: undefined,
    parentId: '70',
    since: -1,
  })
  expect(published).toMatchObject({ id, name: 'My day' })
  // The approval also publishes the list of cards, kept under the topic's own id.
  expect(published?.cardDatas.get(id)?.cardIds).toHaveLength(1)
  expect(await reader.call('getCards', { parentId: id, since: -1, limit: -1 })).toHaveLength(1)
  // Otherwise an author could add cards to an approved topic that no administrator has seen.
  const added = Card.create({ parentId: id, frontText: 'not approved' })
  await expect(author.call('addNewCardServer', { card: added })).rejects.toEqual(
    refusedFor('notAllowed'),
  )
})

test('nobody gets or changes what belongs to somebody else', async () => {
  const [owner, stranger, guest] = [
    await newLearner(),
    await newLearner(),
    new Device(server.address),
  ]
  await owner.call('updateCardProgress', { records: [owner.progress('1')] })
  const { userId } = owner
  // The mapped type checks the arguments against each method's own, so a changed signature shows
  // up when compiling.
  const calls: { [K in MethodName]?: ArgumentsOf<K> } = {
    getCardsProgress: { parentId: undefined, userId, appId, since: -1 },
    getUserSetting: { userId, since: -1 },
    getUserInfoForDevice: { userId, appId },
    getTopics: { ownerId: userId, parentId: undefined, since: -1 },
    getTopicsProgress: { parentId: undefined, userId, appId, since: -1 },
    getMessageByUser: { userId, cursor: undefined, newest: -1, appId },
    getCardDaily: { id: `${userId}_${appId}_01/01/2026` },
    updateCardProgress: { records: [owner.progress('1', { boxNum: 5 })] },
    updateUserInfor: { user: UserInfo.create({ id: userId, name: 'mine' }), fromEditor: true },
    updateProfiles: { userId, records: [Profile.create({ id: 'x', userId })] },
  }
  for (const device of [stranger, guest]) {
    for (const [name, args] of Object.entries(calls)) {
      // The cast only satisfies the type of call; the real name is sent. It is also the message of
      // the expectation, so a failure tells which method answered.
      await expect(device.call(name as 'getCard', args as never), name).rejects.toMatchObject({
        code: expect.toSatisfy(code => code === 401 || code === 403),
      })
    }
  }
  // The id of a row may be chosen freely; it is still another row.
  await stranger.call('updateCardProgress', {
    records: [{ ...stranger.progress('1', { boxNum: 5 }), id: owner.progress('1').id }],
  })
  const kept = await owner.call('getCardsProgress', {
    parentId: undefined,
    userId,
    appId,
    since: -1,
  })
  // The stranger used the id of this row and box 5. The owner's row still has box 1, so a row is
  // found by its user and not by the id alone.
  expect(kept).toMatchObject([{ boxNum: 1, userId }])

  await guest.call('rate', { stars: 4, itemId: contentTopic.id, userId: guest.id })
  // Guests may ask under the id of their device and get an empty list, but that id opens nothing
  // to another learner.
  expect(await guest.call('getMyCardIdsData', { userId: guest.id, appId, since: -1 })).toEqual([])
  await expect(
    stranger.call('getMyCardIdsData', { userId: guest.id, appId, since: -1 }),
  ).rejects.toEqual(refusedFor('notAllowed'))
})

test('what a deleted account has left belongs to nobody else', async () => {
  const [gone, friend, other] = [await newLearner(), await newLearner(), await newLearner()]
  const { userId } = gone
  await gone.call('addFriends', { userId, friendId: friend.userId })
  const names = { userName: '', otherName: '' }
  const chat = await gone.call('getConversation', { userId, otherId: friend.userId, ...names })
  const store = openStore(data.database)
  // Removes the account and then every membership of the conversation, so the messages are left
  // without anybody they belong to.
  await store.run('DELETE FROM Account WHERE id = ?', userId)
  await store.run('DELETE FROM ConversationMember WHERE conversationId = ?', chat!.id)
  await store.close()
  const messages = { time: 0, limit: 10, parentId: chat!.id }
  // A conversation without members must not count as open to everybody.
  await expect(other.call('getDiscussions', messages)).rejects.toEqual(refusedFor('notAllowed'))
  // These tell what everybody sees, don't look at the id, or refuse with a result.
  const answers = /^(getProfile|getPostsOfUser|getDocuments|getImportCardSets|logOut|approveTopic)$/
  const answered: string[] = []
  for (const device of [new Device(server.address), other]) {
    for (const { name, request } of everyCall(userId)) {
      const isAbout = ['userId', 'ownerId'].some(one => one in methods[name].parameters)
      // Keeps the calls that take a user or owner and really contain the deleted id; the others
      // say nothing about this account.
      if (!isAbout || !request.includes(userId) || answers.test(name)) continue
      const reply = readReply(name, await (await device.post(request)).text())
      // A reply without an exception becomes 0, which equals neither refusal and so puts the
      // method on the list.
      const code = 'exception' in reply ? reply.exception.code : 0
      if (code !== refusals.needsAccount && code !== refusals.notAllowed) answered.push(name)
    }
  }
  // Collecting the names first shows all methods that answered at once instead of stopping at the
  // first.
  expect(answered).toEqual([])
})

test('a locked account can do nothing but hear of it and log out', async () => {
  const device = await newLearner()
  await change(device.userId, 'status = -1')
  // Even topics that guests may read are refused while the device is signed in to the locked
  // account.
  await expect(
    device.call('getTopics', { ownerId: undefined, parentId: appId, since: -1 }),
  ).rejects.toEqual(refusedFor('locked'))
  // The device can still learn why it is refused, but the answer leaves out the email.
  expect(await device.call('getUserInfoForDevice', { userId: device.userId, appId })).toMatchObject(
    {
      status: -1,
      email: '',
    },
  )
  await device.call('logOut', { session: device.session, userId: device.userId })
  // After logging out the device is a guest again. A refusal would reject the call and fail the
  // test.
  await device.call('getTopics', { ownerId: undefined, parentId: appId, since: -1 })
})

test('no method fails, whoever calls it', async () => {
  const learner = await newLearner()
  // As an administrator the learner gets past the checks of permission, so that more of each
  // method is run.
  await change(learner.userId, "permissions = '[1]'")
  for (const device of [new Device(server.address), learner]) {
    for (const { name, request } of everyCall(device.userId)) {
      // Entering another account would change who calls.
      if (name === 'logOut') continue
      // Refusals count as proper answers: they travel in the body with status 200. Another status
      // means that a method broke down.
      expect((await device.post(request)).status, name).toBe(200)
    }
  }
})

test('nobody keeps others waiting with a request beyond all measure', async () => {
  // The request is short in characters, so it is the number of ids that parse has to refuse.
  const ids = Array.from({ length: 10_001 }, (_, index) => String(index))
  for (const device of [new Device(server.address), await newLearner()]) {
    await expect(
      device.call('getCardsOfParents', { parentIds: ids, since: new Map(), limit: -1 }),
    ).rejects.toEqual(refusedFor('impossible'))
    // Longer than parse allows to either device: 1,048,576 characters for the guest and 2,097,152
    // for the learner.
    const note = Note.create({ id: '1', userId: device.userId, noteContent: 'x'.repeat(5_000_000) })
    await expect(device.call('saveNote', { note })).rejects.toEqual(refusedFor('impossible'))
  }
})

test('bad requests are refused in the form that the app reads', async () => {
  const device = await newLearner()
  const good = writeRequest('/', 'getCard', { id: '1' })
  const injection = "1' OR '1'='1'; DROP TABLE Account; --"
  // Body, headers and expected outcome. A text is the problem that the app finds on reading the
  // reply, a number the code of the exception, and undefined an ordinary answer without a result.
  const requests: [string, RequestInit['headers'], unknown][] = [
    ['', {}, 'version'],
    [good.slice(0, -4), {}, 'version'],
    [`${good}1|`, {}, 'version'],
    [good, { 'X-Session': 'short' }, 400],
    ['x'.repeat(33 * 1024 * 1024), {}, 400],
    [good.replace('7|', '8|'), {}, 'version'],
    [good.replace('getCard', 'dropEverything'), {}, 'version'],
    [good.replace('getCard', 'toString'), {}, 'version'],
    [good.replace('3AE2F33E0901FDBC13CD88E85AAA05F2', 'other'), {}, 'version'],
    [
      writeRequest('/', 'getNoteFromServer', { cardId: '1', appId: '2', userId: injection }),
      {},
      undefined,
    ],
    [
      writeRequest('/', 'updateObjects', { records: [device.progress('1'), undefined] as never }),
      {},
      400,
    ],
    [writeRequest('/', 'getCardsByUserName', { setId: '1', source: 1, ownerName: 'x' }), {}, 501],
  ]
  for (const [body, headers, expected] of requests) {
    const response = await device.post(body, headers as object)
    // Even an unreadable request is answered with this status, since the app finds the refusal in
    // the body.
    expect(response.status).toBe(200)
    const text = await response.text()
    let outcome: unknown
    try {
      // Read as a reply to getCard whatever was asked, which is enough because no row expects a
      // real result.
      const reply = readReply('getCard', text)
      outcome = 'exception' in reply ? reply.exception.code : reply.result
    } catch (error) {
      outcome = (error as WireFailure).problem
    }
    // The message shows only the beginning of the body, as one of them has over 34 million
    // characters.
    expect(outcome, body.slice(0, 200)).toBe(expected)
  }
  // The quotes are searched for as plain text and match nobody. If they had ended the SQL string,
  // the answer would differ, or the next call would find no Account table.
  expect(await device.call('findProfiles', { userId: device.userId, search: injection })).toEqual(
    [],
  )
  expect(await device.call('getUserInfoForDevice', { userId: device.userId, appId })).toBeDefined()
})
