/*
 * Runs the commands for operators, a new password and the two deletions, against a real server on
 * an empty database. Simulated devices fill it over HTTP, while the commands use a store of their
 * own on the same database, as they would beside a running server. Afterwards the tests look from
 * both sides: `traces` searches the tables for leftover texts, and other devices ask what they
 * still see. The database is shared by the tests, so each signs up accounts with names of its own.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterAll, beforeAll, expect, inject, test, vi } from 'vitest'
import { Card, Discussion, Note, Profile, SystemLog, Topic } from '../../shared/records'
import { TopicStatus } from '../../shared/records/codes'
import { sessionHeader } from '../../shared/wire/headers'
import { passwordValue } from '../../shared/wire/password'
import { refusals } from '../../shared/wire/refusals'
import { UnusedFiles } from '../data/unused-files'
import { startServer } from '../http/server'
import { accountNamed } from '../methods/accounts'
import { openStore } from '../store/open-store'
import type { Store } from '../store/store'
import { createTables, type Tables } from '../store/tables'
import { everyCall } from '../testing/calls'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'
import { allDelivered } from '../testing/notices'
import { deleteLearner, deleteTexts, namingLearners } from './delete-learner'
import { renewPassword } from './new-password'

const uploadFolder = mkdtempSync(join(tmpdir(), 'operating-'))
let data: Awaited<ReturnType<typeof emptyDatabase>>
let server: Awaited<ReturnType<typeof startServer>>
let store: Store
let tables: Tables

beforeAll(async () => {
  data = await emptyDatabase()
  // Port 0 lets the system choose a free one; devices take it from `server.address`.
  server = await startServer({ port: 0, database: data.database, uploadFolder })
  store = openStore(data.database)
  tables = await createTables(store)
})
// The connections close before the database and the folder that they use are removed.
afterAll(async () => {
  await store.close()
  await server.close()
  data.remove()
  rmSync(uploadFolder, { recursive: true })
})

/**
 * The address follows from the account, which lets a later test send a report with the teacher's
 * address from another account.
 */
async function learner(account: string, name = account) {
  const device = new Device(server.address)
  await device.signUp(account, { name, email: `${account}@example.org` })
  return device
}

test('a forgotten password is replaced, also after many wrong tries', async () => {
  const ann = await learner('Ann-Smith')
  const other = new Device(server.address)
  // Failures are kept in the database, and enough of them make even the right password wait.
  // `renewPassword` has to delete them, or the last sign-in here would fail.
  for (let tries = 0; tries < 12; tries++) await other.signIn('ann-smith', 'wrong').catch(() => {})
  const password = await renewPassword((await accountNamed(store, 'ann-smith'))!, store)
  const asked = { userId: ann.userId, appId }
  // The session from before the renewal has ended, although this device did nothing wrong.
  await expect(ann.call('getUserInfoForDevice', asked)).rejects.toMatchObject({
    code: refusals.needsAccount,
  })
  expect(await other.signIn('ann-smith', 'of Ann-Smith')).toMatchObject({ loginResult: 3 })
  // `renewPassword` hashes the `passwordValue` of account and password, so a device has to send
  // that value and not the bare password.
  const signedIn = await other.signIn('ann-smith', passwordValue('ann-smith', password))
  expect(signedIn).toMatchObject({ loginResult: 0, id: ann.userId })
})

/** Where the database names one of these texts. */
async function traces(...texts: readonly string[]) {
  // The two databases keep their lists of tables in different places.
  const sql = inject('postgres')
    ? 'SELECT table_name AS name FROM information_schema.tables WHERE table_schema = current_schema()'
    : "SELECT name FROM sqlite_master WHERE type = 'table'"
  const found: string[] = []
  for (const { name } of await store.all<{ name: string }>(sql)) {
    // Whole rows are searched as text, so a name is also found inside a longer message or a stored
    // list. Case doesn't matter: 'zebulon' finds 'By Zebulon'.
    const rows = JSON.stringify(await store.all(`SELECT * FROM ${name}`)).toLowerCase()
    if (texts.some(text => rows.includes(text.toLowerCase()))) found.push(name)
  }
  // Sorted, so that a test can compare the names whatever order the database lists its tables in.
  return found.sort()
}

/** Each number is another picture. */
async function upload({ session }: Device, picture = 1) {
  const form = new FormData()
  form.append('bucket', 'userdata')
  form.append('file', new Blob([new Uint8Array([0xff, 0xd8, 0xff, picture])]), 'a.jpg')
  const headers = { [sessionHeader]: session }
  const sent = await fetch(`${server.address}/upload`, { method: 'POST', headers, body: form })
  // The answer is a path whose second part is the name of the file in `uploadFolder`.
  return sent.text()
}

// First fills as many tables as possible with the learner's data, then deletes the account, and
// finally sends everything again from the old device. Both times, the id may remain in
// `OwnerClock` and nowhere else.
test('a deleted learner leaves nothing, and no device brings anything back', async () => {
  const child = await learner('zebulon', 'Zebulon Quick')
  const [friend, admin] = [await learner('friend'), await learner('admin-smith')]
  // `approveTopic` is for administrators, and signing up doesn't make one.
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", admin.userId)
  const { userId } = child

  // Whatever a device can send, but for texts that name an id.
  for (const { name, request } of everyCall(userId)) {
    // Many of these may be refused, which doesn't matter here: `post` is used for what it leaves
    // behind.
    if (!/feedback/i.test(name)) await child.post(request)
  }
  // The calls above may have ended the session, and the following ones need it.
  await child.signIn('zebulon')
  // The name of the picture has 40 characters, the ten digits four times.
  const noteContent = `Zebulon <img src="/uploads/${'0123456789'.repeat(4)}.png">`
  await child.call('saveNote', {
    note: Note.create({ id: '7', cardId: '7', appId, userId, noteContent }),
  })
  const profile = { id: `${userId}_${appId}`, userId, topicId: appId, userName: 'Zebulon' }
  await child.call('updateProfiles', { userId, records: [Profile.create(profile)] })
  const log = SystemLog.create({ userId, appId, message: 'Zebulon was here', time: Date.now() })
  await child.call('updateObjects', { records: [log] })
  const file = await upload(child)
  const about = {
    cardId: '7',
    title: '',
    description: 'I am Zebulon',
    appName: '',
    appId,
    platform: 0,
  }
  const sender = { userId, userName: 'Zebulon', email: 'zebulon@example.org' }
  await child.call('sendFeedback', { ...about, ...sender })
  // This request names no learner, only an address, unlike the report before it.
  await child.call('sendFeedBackAboutApp', {
    text: 'Zebulon too',
    appName: '',
    email: sender.email,
  })

  // What others see.
  const write = (author: Device, parentId: string, content: string) => {
    const entry = { appId, parentId, type: 2, content, userId: author.userId }
    return author.call('insert', { discussion: Discussion.create(entry) })
  }
  // Three cases: the learner's comment goes, the friend's reply below it goes too, and the
  // friend's own comment stays but loses the learner's like.
  const comment = await write(child, '7', 'I am Zebulon')
  await write(friend, comment!, 'Hello')
  const own = await write(friend, '7', 'Mine stays')
  await child.call('like', { discussion: Discussion.create({ id: own, userId }) })
  // Taken before the deletion, so that the answer later contains what the deletion has changed.
  const changes = { talk: '7', since: friend.mark }
  // Friendship is entered from both sides, since the `Friend` table can name the learner in either
  // of two columns.
  await child.call('addFriends', { userId, friendId: friend.userId })
  await friend.call('addFriends', { userId: friend.userId, friendId: userId })
  const chat = await friend.call('getConversation', {
    userId: friend.userId,
    otherId: userId,
    userName: '',
    otherName: '',
  })
  await write(child, chat!.id!, 'Zebulon speaks')
  await write(friend, chat!.id!, 'Hi Zebulon')

  // A text that is published, and a card set that everybody finds.
  const text = { appId, parentId: '-100', status: 3, name: 'By Zebulon', userId }
  const published = await child.call('updateTopic', {
    topic: Topic.create({ ...text, type: 7, importedId: '9' }),
    card: Card.create({ frontText: 'My name is Zebulon', userId }),
  })
  // Unlike the text above, this becomes a card set, which `approveTopic` shares as a copy instead
  // of publishing the topic itself.
  const set = await child.call('updateTopic', {
    topic: Topic.create({ ...text, type: 4 }),
    card: Card.create({ frontText: 'Zebulon', userId }),
  })
  for (const topic of [published, set]) {
    const approved = { userId: admin.userId, topic: { ...topic!, parentId: '9' } }
    expect(await admin.call('approveTopic', approved)).toBe(1)
  }
  const read = { parentIds: ['9'], since: new Map([['9', -1]]) }
  const seen = (await friend.call('getTopicsOfParents', read)).get('9')!
  // One topic and not two: the approved card set gets no row in `PublishedTopic`, so the friend
  // doesn't find it below the parent.
  expect(seen).toMatchObject([{ name: 'By Zebulon', status: 1 }])

  await allDelivered(data.database)
  // Read now, because after the deletion no account can be found under this name.
  const account = (await accountNamed(store, 'Zebulon'))!
  // A device that asks meanwhile hears the same as later.
  const save = tables.topics.save.bind(tables.topics)
  const asked: unknown[] = []
  // The first save of topics happens in the middle of the second transaction of `deleteLearner`.
  // By then the first one has locked the account, so the server, on its own connection, must
  // already answer that it is locked. `save` was bound before, as the spy takes its place.
  vi.spyOn(tables.topics, 'save').mockImplementationOnce(async (...rows) => {
    const answer = child.call('getUserInfoForDevice', { userId, appId })
    asked.push(await answer.catch(error => error.code))
    return save(...rows)
  })
  await deleteLearner(account, { store, tables, uploadFolder })

  expect(asked).toEqual([refusals.locked])
  expect(await traces('zebulon')).toEqual([])
  // The id stays taken.
  expect(await traces(userId)).toEqual(['OwnerClock'])
  expect(existsSync(join(uploadFolder, file.split('/')[1]!))).toBe(false)

  // A key with undefined tells the device to remove the comment. A missing key would mean that
  // nothing changed, hence the check with `has`.
  const told = await friend.call('getDiscussionChanges', changes)
  expect(told.has(comment!) && told.get(comment!) === undefined).toBe(true)
  expect(told.get(own!)).toMatchObject({ content: 'Mine stays', likeIds: [] })
  expect(await friend.call('getConversations', { userId: friend.userId })).toEqual([])
  // Asking from the last known change on brings just the emptied topic, which makes the friend's
  // device delete its copy.
  const since = { parentIds: ['9'], since: new Map([['9', Number(seen[0]!.lastUpdate)]]) }
  expect((await friend.call('getTopicsOfParents', since)).get('9')).toMatchObject([
    { id: published!.id, status: -1, name: '' },
  ])

  // Refusals are expected here, failures of the server are not. Calls that sign in, sign up or log
  // out are left out, since they could give the device another session.
  for (const { name, request } of everyCall(userId)) {
    if (/^(sign|log)/.test(name)) continue
    expect((await child.post(request)).status, name).toBeLessThan(500)
  }
  // A newer time than that of the stored row doesn't help: the session now belongs to the deleted
  // owner, so the change is refused.
  await expect(
    child.call('updateObjects', { records: [Topic.create({ ...set!, lastUpdate: Date.now() })] }),
  ).rejects.toMatchObject({ code: refusals.locked })
  expect(await traces(userId, 'zebulon')).toEqual(['OwnerClock'])

  expect(await new Device(server.address).signIn('zebulon')).toMatchObject({ loginResult: 2 })
  const again = new Device(server.address)
  // The name is free again, but the old id isn't given out, even to a device that asks for it.
  expect((await again.signUp('zebulon', { id: userId }))!.id).not.toBe(userId)
})

// With SQLite, the command is another process, for which this one would wait for ever.
test.runIf(inject('postgres'))(
  'a device that sends while its learner is deleted leaves nothing behind',
  async () => {
    const child = await learner('busy-bea')
    const { userId } = child
    let isDeleted = false
    // Each loop has a range of ids: the fourth round of device 2 sends 2003. `allSettled` keeps it
    // going when calls are refused after the account is locked.
    const send = async (device: number) => {
      for (let at = 0; !isDeleted; at++) {
        const id = String(1000 * device + at)
        await Promise.allSettled([
          child.call('updateObjects', { records: [child.progress(id, { appId })] }),
          child.call('insert', {
            discussion: Discussion.create({
              appId,
              parentId: '8',
              type: 2,
              content: 'Busy',
              userId,
            }),
          }),
        ])
      }
    }
    const sending = [1, 2, 3].map(send)
    // Without this wait, the deletion could be over before the first row arrived, and the test
    // would prove nothing.
    await vi.waitFor(async () => {
      expect(await tables.cardProgress.select('userId = ?', userId)).not.toEqual([])
    })
    await deleteLearner((await accountNamed(store, 'busy-bea'))!, { store, tables, uploadFolder })
    // Set after the command has returned, so the loops send before, during and just after the
    // deletion.
    isDeleted = true
    await Promise.all(sending)
    await allDelivered(data.database)
    expect(await traces(userId)).toEqual(['OwnerClock'])
  },
)

/** A card set that everybody finds, and the id of its topic. */
async function share(author: Device, admin: Device, card: Partial<Card>, before?: Topic) {
  // The fields for waiting come after those of `before`, so a set that was approved earlier waits
  // again under its old id.
  const { userId } = author
  const waiting = { appId, parentId: '-100', status: 3, type: 4, name: 'Rivers', userId }
  const topic = await author.call('updateTopic', {
    topic: Topic.create({ ...before, ...waiting }),
    card: Card.create({ userId, ...card }),
  })
  // The topic goes back as the author's device got it, because approval compares it with the
  // stored row.
  expect(await admin.call('approveTopic', { userId: admin.userId, topic: topic! })).toBe(1)
  return topic!
}

const findSets = (device: Device, search: string) =>
  device.call('getImportCardSets', { search, source: 4, isAuthorized: false })

const isThere = (path: string) => existsSync(join(uploadFolder, path.split('/')[1]!))

// The pupil copies the first version of a set, and the teacher then shares a second one. After the
// deletion, the pupil's copy keeps its picture, while the second version and its pictures are
// gone.
test('what others have of a deleted teacher stays, and each copy that everybody finds goes', async () => {
  const [teacher, pupil, admin] = [
    await learner('teacher-tom', 'Tom Teacher'),
    await learner('pupil-pia'),
    await learner('admin-adam'),
  ]
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", admin.userId)
  // `copied` is in the version that the pupil takes, the other three only in the later one. `lost`
  // and `unnoted` will also lose their rows in `Upload`, at different times.
  const [copied, own, lost, unnoted] = [
    await upload(teacher, 2),
    await upload(teacher, 3),
    await upload(teacher, 6),
    await upload(teacher, 7),
  ]
  const first = await share(teacher, admin, { frontText: 'Nile', frontImage: copied })
  const { userId } = pupil
  const [set] = await findSets(pupil, 'rivers')
  await pupil.call('getImportCardsetContent', { userId, set: set!, source: 4, search: '' })
  const images = { frontImage: own, backImage: lost, backHint: unnoted }
  // Passing `first` shares the same topic again, so the search still finds one set and not two.
  await share(teacher, admin, { frontText: 'Amazon', ...images }, first)
  expect(await findSets(pupil, 'rivers')).toHaveLength(1)
  // As if they came between a backup and its restore, one right before the command.
  await store.run('DELETE FROM Upload WHERE name = ?', basename(lost))
  // Runs while `lost` has no row in `Upload`. `unnoted` loses its row after this run, so
  // `deleteLearner` meets it without one.
  await new UnusedFiles(store, tables, uploadFolder).delete(async () => {})
  await store.run('DELETE FROM Upload WHERE name = ?', basename(unnoted))

  // The whole family has one address.
  const about = { text: 'By the pupil', appName: '', email: 'teacher-tom@example.org' }
  // The pupil's account sends this with the teacher's address, so `deleteReports` has to spare it.
  await pupil.call('sendFeedBackAboutApp', about)
  await deleteLearner((await accountNamed(store, 'teacher-tom'))!, { store, tables, uploadFolder })
  expect(await traces('teacher-tom', 'tom teacher')).toEqual(['Feedback'])
  expect(await traces('amazon')).toEqual([])
  // Of four pictures, the one in the pupil's copy is left.
  expect([copied, own, lost, unnoted].map(isThere)).toEqual([true, false, false, false])
  expect(await findSets(pupil, 'rivers')).toEqual([])
})

// `deleteTexts` leaves the account and its own card set in place, and takes away what others could
// find: posts, messages, the published text and the shared copy.
test('all that somebody has published is taken back, and what only they see stays', async () => {
  const [author, reader, admin] = [
    await learner('rude-rudi'),
    await learner('reader-rosa'),
    await learner('admin-alma'),
  ]
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", admin.userId)
  const { userId } = author
  const image = await upload(author, 4)
  const post = { appId, parentId: appId, type: 1, content: 'Idiots', image, userId }
  await author.call('insert', { discussion: Discussion.create(post) })
  const chat = await author.call('getConversation', {
    ...{ userId, otherId: reader.userId, userName: '', otherName: '' },
  })
  // A picture in a private message is its text.
  const sent = await upload(author, 5)
  const message = { appId, parentId: chat!.id!, type: 4, content: sent, userId }
  await author.call('insert', { discussion: Discussion.create(message) })
  const set = await share(author, admin, { frontText: 'Idiots all' })
  const text = await author.call('updateTopic', {
    topic: Topic.create({ appId, parentId: '-100', status: 3, type: 7, importedId: '19', userId }),
    card: Card.create({ frontText: 'You idiots', userId }),
  })
  const published = { userId: admin.userId, topic: { ...text!, parentId: '19' } }
  expect(await admin.call('approveTopic', published)).toBe(1)
  // Without an owner, the request goes through `findTopics`, which shows a reader the published
  // topics of others.
  const read = (since: number) =>
    reader.call('getTopics', { ownerId: undefined, parentId: '19', since })
  const [seen] = await read(-1)

  await deleteTexts(userId, { store, tables, uploadFolder })
  // The topic is emptied rather than dropped, so a device that has read it hears of the change.
  expect(await read(Number(seen!.lastUpdate))).toMatchObject([{ id: text!.id, status: -1 }])
  expect(await findSets(reader, 'rivers')).toEqual([])
  expect([isThere(image), isThere(sent)]).toEqual([false, false])
  // The word survives in one table: the card of the author's own set, while the card of the
  // published text is empty.
  expect(await traces('idiots')).toEqual(['Card'])
  const own = { parentId: set.id, since: -1, limit: -1 }
  expect(await author.call('getCards', own)).toMatchObject([{ frontText: 'Idiots all' }])
  // The same request from another learner finds nothing, as the topic was shared but never
  // published.
  expect(await reader.call('getCards', own)).toEqual([])
  // Who goes on with the set doesn't offer it to all again.
  const find = async () => (await author.call('getTopicByIds', { ids: [set.id!] }))[0]!
  // One second ahead, so that the change counts as newer than the stored row.
  const renamed = { ...(await find()), name: 'Lakes', lastUpdate: Date.now() + 1000 }
  await author.call('updateObjects', { records: [renamed] })
  expect(await find()).toMatchObject({ name: 'Lakes', status: TopicStatus.shared })
})

test.skipIf(inject('postgres'))('a new table goes with its learner, or is named here', async () => {
  // SQLite keeps the statement that created each table, and LIKE ignores case, so a column such as
  // `createUserId` is found as well. A new table with such a column fails the test until it is
  // added to `namingLearners` or to the list below.
  const sql = `SELECT name FROM sqlite_master WHERE type = 'table' AND sql LIKE '%userId%' ORDER BY name`
  const found = await store.all<{ name: string }>(sql)
  const deleted = namingLearners.map(([table]) => table)
  // These are deleted, emptied or kept in ways of their own.
  expect(found.map(({ name }) => name).filter(name => !deleted.includes(name))).toEqual([
    'Card',
    'ConversationMember',
    'Discussion',
    'Session',
    'SocialAccount',
    'Topic',
    'Upload',
  ])
})
