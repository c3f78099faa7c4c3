import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { Card, Discussion, Note, Profile, SystemLog, Topic } from '../../shared/records'
import { passwordValue } from '../../shared/wire/password'
import { refusals } from '../../shared/wire/refusals'
import { sessionHeader } from '../../shared/wire/wire'
import { startServer } from '../http/server'
import { accountNamed } from '../methods/accounts'
import { openStore } from '../store/open-store'
import type { Store } from '../store/store'
import { createTables, type Tables } from '../store/tables'
import { everyCall } from '../testing/calls'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'
import { allTold } from '../testing/notices'
import { deleteLearner, namingLearners } from './delete-learner'
import { renewPassword } from './new-password'

const uploadFolder = mkdtempSync(join(tmpdir(), 'operating-'))
let data: Awaited<ReturnType<typeof emptyDatabase>>
let server: Awaited<ReturnType<typeof startServer>>
let store: Store
let tables: Tables

beforeAll(async () => {
  data = await emptyDatabase()
  server = await startServer({ port: 0, database: data.database, uploadFolder })
  store = openStore(data.database)
  tables = await createTables(store)
})
afterAll(async () => {
  await store.close()
  await server.close()
  data.remove()
  rmSync(uploadFolder, { recursive: true })
})

async function learner(account: string, name = account) {
  const device = new Device(server.address)
  await device.signUp(account, { name, email: `${account}@example.org` })
  return device
}

test('a forgotten password is replaced, also after many wrong tries', async () => {
  const ann = await learner('Ann-Smith')
  const other = new Device(server.address)
  for (let tries = 0; tries < 12; tries++) await other.signIn('ann-smith', 'wrong').catch(() => {})
  const password = await renewPassword((await accountNamed(store, 'ann-smith'))!, store)
  const asked = { userId: ann.userId, appId }
  await expect(ann.call('getUserInfoForDevice', asked)).rejects.toMatchObject({
    code: refusals.needsAccount,
  })
  expect(await other.signIn('ann-smith', 'of Ann-Smith')).toMatchObject({ loginResult: 3 })
  const signedIn = await other.signIn('ann-smith', passwordValue('ann-smith', password))
  expect(signedIn).toMatchObject({ loginResult: 0, id: ann.userId })
})

/** Where the database names one of these texts. */
async function traces(...texts: readonly string[]) {
  const sql = inject('postgres')
    ? 'SELECT table_name AS name FROM information_schema.tables WHERE table_schema = current_schema()'
    : "SELECT name FROM sqlite_master WHERE type = 'table'"
  const found: string[] = []
  for (const { name } of await store.all<{ name: string }>(sql)) {
    const rows = JSON.stringify(await store.all(`SELECT * FROM ${name}`)).toLowerCase()
    if (texts.some(text => rows.includes(text.toLowerCase()))) found.push(name)
  }
  return found.sort()
}

async function upload({ session }: Device) {
  const form = new FormData()
  form.append('bucket', 'userdata')
  form.append('file', new Blob([new Uint8Array([0xff, 0xd8, 0xff, 1])]), 'a.jpg')
  const headers = { [sessionHeader]: session }
  const sent = await fetch(`${server.address}/upload`, { method: 'POST', headers, body: form })
  return sent.text()
}

test('a deleted learner leaves nothing, and no device brings anything back', async () => {
  const child = await learner('zebulon', 'Zebulon Quick')
  const [friend, admin] = [await learner('friend'), await learner('admin-smith')]
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", admin.userId)
  const { userId } = child

  // Whatever a device can send, but for texts that name an id.
  for (const { name, request } of everyCall(userId)) {
    if (!/feedback/i.test(name)) await child.post(request)
  }
  await child.signIn('zebulon')
  await child.call('saveNote', {
    note: Note.create({ id: '7', cardId: '7', appId, userId, noteContent: 'Zebulon' }),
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
  const comment = await write(child, '7', 'I am Zebulon')
  await write(friend, comment!, 'Hello')
  const own = await write(friend, '7', 'Mine stays')
  await child.call('like', { discussion: Discussion.create({ id: own, userId }) })
  const changes = { talk: '7', since: friend.mark }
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
  expect(seen).toMatchObject([{ name: 'By Zebulon', status: 1 }])

  await allTold(data.database)
  const account = (await accountNamed(store, 'Zebulon'))!
  await deleteLearner(account, { store, tables, uploadFolder })

  expect(await traces('zebulon')).toEqual([])
  // The id stays taken, and tells the learner's devices to log out.
  expect(await traces(userId)).toEqual(['OwnerClock', 'Session'])
  expect(existsSync(join(uploadFolder, file.split('/')[1]!))).toBe(false)

  const told = await friend.call('getDiscussionChanges', changes)
  expect(told.has(comment!) && told.get(comment!) === undefined).toBe(true)
  expect(told.get(own!)).toMatchObject({ content: 'Mine stays', likeIds: [] })
  expect(await friend.call('getConversations', { userId: friend.userId })).toEqual([])
  const since = { parentIds: ['9'], since: new Map([['9', Number(seen[0]!.lastUpdate)]]) }
  expect((await friend.call('getTopicsOfParents', since)).get('9')).toMatchObject([
    { id: published!.id, status: -1, name: '' },
  ])

  for (const { name, request } of everyCall(userId)) {
    if (/^(sign|log)/.test(name)) continue
    expect((await child.post(request)).status, name).toBeLessThan(500)
  }
  await expect(
    child.call('updateObjects', { records: [Topic.create({ ...set!, lastUpdate: Date.now() })] }),
  ).rejects.toMatchObject({ code: refusals.locked })
  expect(await traces(userId, 'zebulon')).toEqual(['OwnerClock', 'Session'])

  expect(await new Device(server.address).signIn('zebulon')).toMatchObject({ loginResult: 2 })
  const again = new Device(server.address)
  expect((await again.signUp('zebulon', { id: userId }))!.id).not.toBe(userId)
})

test.skipIf(inject('postgres'))('a new table goes with its learner, or is named here', async () => {
  const sql = `SELECT name FROM sqlite_master WHERE type = 'table' AND sql LIKE '%userId%' ORDER BY name`
  const found = await store.all<{ name: string }>(sql)
  const deleted = namingLearners.map(([table]) => table)
  // These are deleted, emptied or kept in ways of their own.
  expect(found.map(({ name }) => name).filter(name => !deleted.includes(name))).toEqual([
    'Card',
    'Discussion',
    'Member',
    'Session',
    'SocialAccount',
    'Topic',
  ])
})
