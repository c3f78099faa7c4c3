/*
 * Runs the client's lists of conversations, notices and friends against a real server, with more
 * rows than a single page holds. The setup signs up two people over HTTP, writes the long lists
 * straight into the server's database file and connects the client modules as Ann, while Bob acts
 * through a device of his own. All tests share this database and run in order, so messages and
 * read marks of one test are still there in the next. Each test begins a session first and then
 * compares what the client shows with what was written.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { appId, Device } from '../../../server/testing/device'
import { Discussion, type MessageInfo, UserInfo } from '../../../shared/records'
import { MessageKind, TalkType } from '../../../shared/records/codes'
import { beginSession } from '../../core/session'
import { unreadCount } from '../../core/unread'
import { connect } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { useDatabases } from '../sync/databases'
import { chats } from './chats'
import { friends } from './friends'
import {
  countNotices,
  markNotices,
  notices,
  seeNoticesAbout,
  seeOlderNotices,
  seeReply,
} from './notices'

const folder = mkdtempSync(join(tmpdir(), 'chats-'))
const file = join(folder, 'study.sqlite')
/**
 * Not a multiple of the page size of 10, so the last page of conversations holds only 5.
 */
const count = 215
let server: Awaited<ReturnType<typeof startServer>>
let ann: Device
let bob: Device

// The server comes first because the folder is new and the inserts below need its tables. The
// sign-ups follow, since the rows refer to both user ids.
beforeAll(async () => {
  server = await startServer({ port: 0, database: file, appFolder: '/nowhere' })
  ann = new Device(server.address)
  bob = new Device(server.address)
  await ann.signUp('ann-smith')
  await bob.signUp('bob-brown')
  const data = new Database(file)
  const conversation = data.prepare('INSERT INTO Conversation VALUES(?, ?, ?)')
  const notice = data.prepare(
    `INSERT INTO Notice(id, appId, senderId, receiverId, objectId, content, kind, sendTime, sentAt)
      VALUES(?, ?, ?, ?, ?, '{}', 1, ?, ?)`,
  )
  const member = data.prepare('INSERT INTO ConversationMember VALUES(?, ?)')
  const friend = data.prepare('INSERT INTO Friend VALUES(?, ?, ?)')
  // Ten seconds back, so that even the last seeded notice, at `now + 214`, is older than what the
  // tests send.
  const now = Date.now() - 10_000
  data.transaction(() => {
    // These ids belong to nobody who signed up. Bob is added after them with a far higher last
    // value, so a list cut at the wrong end would lose him.
    for (let index = 0; index < 3000; index++) friend.run(ann.userId, `gone ${index}`, index)
    friend.run(ann.userId, bob.userId, now)
    for (let index = 0; index < count; index++) {
      // The ids stay below 2^53, so the addition is exact. Indexes 0 to 3 get the time 1000 and
      // index 214 gets 1053, which makes the lowest ids the oldest conversations.
      const id = `${2251799813685300 + index}`
      // Some have the same time, also where one reply ends and the next begins.
      conversation.run(id, id, 1000 + Math.floor(index / 4))
      for (const { userId } of [ann, bob]) member.run(id, userId)
      notice.run(id, appId, bob.userId, ann.userId, id, now + index, index)
    }
  })()
  data.close()
  useDatabases(await openMemoryDatabases())
  connect({
    base: `${server.address}/`,
    session: ann.session,
  })
})
afterAll(async () => {
  // The server is closed before the folder with its database file is deleted.
  await server.close()
  rmSync(folder, { recursive: true })
})

/** Scrolls the learner's list until it has so many conversations or ends. */
async function scroll(length = Number.POSITIVE_INFINITY) {
  const list = chats()
  // Without the check of `failed`, a page that can't be loaded could be requested forever.
  while (list.hasMore && !list.failed && list.items.length < length) await list.loadMore()
  return list.items.map(({ id }) => id!)
}

const signIn = () =>
  beginSession(UserInfo.create({ id: ann.userId, account: 'ann', loggedIn: true }))

test('the list goes on to the first conversation, each once, while an old one moves up', async () => {
  signIn()
  const latest = await scroll(190)
  const parentId = '2251799813685300'
  // This is index 0, one of the 25 oldest, so 190 loaded conversations don't reach it yet.
  expect(latest).not.toContain(parentId)
  const { userId } = bob
  const message = Discussion.create({ appId, parentId, userId, content: 'Still there?' })
  await bob.call('insert', { discussion: message })
  await scroll()
  await chats().catchUp()
  const all = await scroll()
  expect(all[0]).toBe(parentId)
  expect(all).toHaveLength(count)
  expect(new Set(all).size).toBe(count)
  // Catching up again must not drop old conversations just because the reply with the latest ones
  // lacks them.
  await chats().catchUp()
  expect(chats().items).toHaveLength(count)
})

test('a deleted message is shown neither in the list of conversations nor among the notices', async () => {
  signIn()
  await scroll(10)
  const parentId = '2251799813685300'
  const write = (content: string) => {
    const message = Discussion.create({ appId, parentId, userId: bob.userId, content })
    return bob.call('insert', { discussion: message })
  }
  await write('Hello again')
  const id = await write('My secret')
  const shown = async () => {
    await Promise.all([chats().catchUp(), notices().catchUp()])
    const isAbout = ({ kind }: MessageInfo) => kind === MessageKind.chat
    const chat = chats().items.find(({ id }) => id === parentId)
    return [chat?.latest?.content, notices().items.filter(isAbout).length]
  }
  await vi.waitFor(async () => expect(await shown()).toEqual(['My secret', 1]))
  await bob.call('deleteDiscussion', { id: id! })
  expect((await shown())[0]).toBe('Hello again')
  // Two messages are left here: "Hello again" and "Still there?" from the test before.
  for (const { id } of await bob.call('getDiscussions', { time: 0, limit: 9, parentId })) {
    await bob.call('deleteDiscussion', { id: id! })
  }
  await vi.waitFor(async () => expect(await shown()).toEqual([undefined, 0]))
})

test('all new notices count until the learner has looked at the list, on each device', async () => {
  signIn()
  await countNotices()
  const before = unreadCount()
  expect(before).toBeGreaterThanOrEqual(count)
  const reading = new AbortController()
  // Index 20 of the seeded notices, the only one about this object, so the count falls by exactly
  // one.
  seeNoticesAbout('2251799813685320', reading.signal)
  const recount = () => countNotices().then(unreadCount)
  await vi.waitFor(async () => expect(await recount()).toBe(before - 1))
  reading.abort()

  const { items } = notices()
  await markNotices(items, 1)
  // The sum works only if the notice seen above isn't among `items`; 194 seeded notices are newer
  // than it.
  expect(await seeOlderNotices()).toHaveLength(before - 1 - items.length)
  expect(await recount()).toBe(0)
  // A new session stands for another device, where the count has to be 0 as well.
  signIn()
  expect(await recount()).toBe(0)
  await bob.call('addFriends', { userId: bob.userId, friendId: ann.userId })
  await vi.waitFor(async () => expect(await recount()).toBe(1))
  // Sent by Ann's own device, past the client modules, so the client learns of it only by counting
  // again.
  await ann.call('seeMessages', { appId, until: Date.now() + 60_000, objectId: undefined })
  expect(await recount()).toBe(0)
})

test('a reply that was read counts no more, however many notices came later', async () => {
  const write = (device: Device, parentId: string, type: number) => {
    const entry = { appId, parentId, type, userId: device.userId, content: 'Hello' }
    return device.call('insert', { discussion: Discussion.create(entry) })
  }
  const comment = (await write(ann, '4600000000000301', TalkType.card))!
  const replies = [await write(bob, comment, TalkType.reply)]
  const cleo = new Device(server.address)
  await cleo.signUp('cleo-jones')
  replies.push(await write(cleo, comment, TalkType.reply))
  signIn()
  const isReply = ({ kind }: MessageInfo) => kind === MessageKind.reply
  await vi.waitFor(async () => {
    await countNotices()
    expect(notices().items.filter(isReply)).toHaveLength(2)
  })
  const data = new Database(file)
  const later =
    data.prepare(`INSERT INTO Notice(id, appId, senderId, receiverId, objectId, content, kind, sendTime, sentAt)
    VALUES(?, ?, 'x', ?, ?, '{}', 1, ?, ?)`)
  for (let index = 0; index < 12; index++) {
    // Their times lie at least a second ahead, which puts all twelve before the two replies in the
    // list.
    later.run(`${9000 + index}`, appId, ann.userId, `${index}`, Date.now() + 1000 + index, index)
  }
  data.close()
  signIn()
  await countNotices()
  const before = unreadCount()
  const reading = new AbortController()
  // Only Bob's reply is read. Cleo's answers the same comment and must go on counting.
  seeReply(replies[0]!, reading.signal)
  await vi.waitFor(async () => {
    await countNotices()
    expect(unreadCount()).toBe(before - 1)
  })
  reading.abort()
})

test('the latest of thousands of friends is in their list, too', async () => {
  signIn()
  await friends().loadMore()
  // The match also checks the length, so none of the 3000 others may appear.
  expect(friends().items).toMatchObject([{ userId: bob.userId }])
})
