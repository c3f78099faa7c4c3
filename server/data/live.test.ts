/*
 * Checks the streams through which pages hear news, from opening and subscribing to limits and
 * broken connections. Most tests run against two servers that share one database, so with Postgres
 * news has to get from one process's connections to the other's. Some listen through the app's own
 * client, others read the raw stream, where the first line names the stream and a later one
 * confirms each path that was granted. The tests share the servers and the database, so each signs
 * up learners under names of its own.
 */
import { once } from 'node:events'
import { ServerResponse } from 'node:http'
import { connect as openSocket } from 'node:net'
import pg from 'pg'
import { afterAll, beforeAll, expect, inject, test, vi } from 'vitest'
import { Topic, UserInfo } from '../../shared/records'
import { TopicStatus } from '../../shared/records/codes'
import { sessionHeader } from '../../shared/wire/headers'
import type { LiveMessage, Presence } from '../../shared/wire/live'
import { on } from '../../src/core/events'
import { beginSession } from '../../src/core/session'
import { connect } from '../../src/remote'
import { listen } from '../../src/remote/live'
import type { Caller } from '../callers/caller'
import { startServer } from '../http/server'
import { openStore } from '../store/open-store'
import { createTables } from '../store/tables'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'
import { Live } from './live'

type Server = Awaited<ReturnType<typeof startServer>>

let data: Awaited<ReturnType<typeof emptyDatabase>>
/** Two processes in effect, where the engine allows that. */
let servers: [Server, Server]
/** Breaks the connections that are open. */
let breaking = new AbortController()
/**
 * Ends what `hear` has begun before the servers close, so that no listener tries to connect again.
 */
const over = new AbortController()

beforeAll(async () => {
  data = await emptyDatabase()
  const { database } = data
  const first = await startServer({ port: 0, database })
  // Without Postgres both places hold the same server, and the tests run unchanged in one process.
  servers = [first, inject('postgres') ? await startServer({ port: 0, database }) : first]
})
afterAll(async () => {
  over.abort()
  // The set keeps a server that stands in both places from being closed twice.
  for (const server of new Set(servers)) await server.close()
  data.remove()
})

/**
 * The default is worked out at each call, so it finds the servers that beforeAll has started.
 */
async function learner(account: string, { address } = servers[1]) {
  const device = new Device(address)
  await device.signUp(account)
  return device
}

/** The app of this learner hears what happens on a path. */
function hear(device: Device, path: string, signal = over.signal) {
  const heard: unknown[] = []
  connect({
    base: `${device.address}/`,
    session: device.session,
    // `breaking` is read anew for each request. Once a test has put a fresh controller there, the
    // client's next attempt gets through, while requests begun earlier end with the old one.
    fetch: (address, request) =>
      fetch(address, { ...request, signal: AbortSignal.any([request.signal!, breaking.signal]) }),
  })
  listen(path, news => heard.push(news), signal)
  return heard
}

/** A stream as another page would open it. */
async function openStream({ address, session }: Device) {
  // One signal covers the stream and its subscriptions, so `close` ends them all.
  const life = new AbortController()
  const headers = { [sessionHeader]: session, 'Content-Type': 'text/plain' }
  const post = (path: string, body: string) =>
    fetch(`${address}/tavrin/live${path}`, { method: 'POST', headers, body, signal: life.signal })
  // This resolves as soon as the headers are here, while the body goes on. A refused stream gives
  // its status in the same way and doesn't throw.
  const { body, status } = await post('', '')
  const lines: LiveMessage[] = []
  const read = async () => {
    for await (const text of body!.pipeThrough(new TextDecoderStream())) {
      for (const [, line = ''] of text.matchAll(/^data: (.*)$/gm)) lines.push(JSON.parse(line))
    }
  }
  // Resolves however the stream ends, also when `close` aborts it or the connection breaks. Tests
  // can await it without catching anything.
  const ended = read().catch(() => {})
  const subscribe = async (...add: string[]) => {
    // A subscription has to name its stream, and the name comes with the first line.
    await vi.waitFor(() => expect(lines).not.toHaveLength(0))
    const { stream } = lines[0] as { stream: string }
    return (await post('/paths', JSON.stringify({ stream, add, remove: [] }))).status
  }
  return { lines, status, subscribe, ended, close: () => life.abort() }
}

/**
 * By default vi.waitFor gives up after one second, which can be too short for news that passes
 * through the database.
 */
const slowly = { timeout: 20_000, interval: 50 }

test('who listens hears of messages, friends who come and go, and gaps', async () => {
  // Ann and Bob are on different servers, so with Postgres his presence has to reach her from the
  // other process.
  const ann = await learner('ann-smith', servers[0])
  const bob = await learner('bob-brown')
  beginSession(UserInfo.create({ id: ann.userId }))
  const notices = hear(ann, `user/${ann.userId}`)
  const presence = hear(ann, `presence/${bob.userId}`) as Presence[]
  await vi.waitFor(() => expect(presence.at(-1)).toEqual({ isOnline: false }), slowly)
  // A listener is called without news when it may have missed something, as at the start. The set
  // allows for more than one such call.
  expect([...new Set(notices)]).toEqual([undefined])
  // Emptied in place, because the listener goes on pushing to this same array.
  notices.length = 0

  const stream = await openStream(bob)
  await vi.waitFor(() => expect(presence.at(-1)).toEqual({ isOnline: true }), slowly)
  const second = await openStream(bob)
  await vi.waitFor(() => expect(second.lines).toHaveLength(1))
  stream.close()
  second.close()
  // Bob has been here by now, so unlike the first answer this one has a time.
  const left = { isOnline: false, lastActive: expect.any(Number) }
  await vi.waitFor(() => expect(presence.at(-1)).toEqual(left), slowly)

  await bob.call('addFriends', { userId: bob.userId, friendId: ann.userId })
  await vi.waitFor(() => expect(notices).toEqual([{ kind: 5 }]), slowly)

  // The stream breaks and comes back by itself. What couldn't be sent meanwhile is sent then.
  const again = vi.fn()
  on('OnlineAgainEvent', again, over.signal)
  // An aborted controller stays aborted, so a new one has to follow at once. Otherwise each
  // attempt to come back would fail too.
  breaking.abort()
  breaking = new AbortController()
  await vi.waitFor(() => expect(notices).toEqual([{ kind: 5 }, undefined]), slowly)
  expect(again).toHaveBeenCalledTimes(1)
})

test('authors hear what an administrator decides about their texts', async () => {
  const [author, admin] = [await learner('writes-texts'), await learner('reads-texts')]
  const store = openStore(data.database)
  await store.run("UPDATE Account SET permissions = '[1]' WHERE id = ?", admin.userId)
  await store.close()
  const text = Topic.create({ parentId: '-200', appId, status: TopicStatus.waiting, name: 'Day' })
  const waiting = (await author.call('addNewTopicServer', { topic: text }))!
  const { lines, subscribe } = await openStream(author)
  await subscribe(`learner/${author.userId}`)
  // Two lines are the stream's name and the confirmed path. Waiting for both makes sure that the
  // decision below comes as the third.
  await vi.waitFor(() => expect(lines).toHaveLength(2), slowly)
  const rejected = { status: TopicStatus.published, lastUpdate: waiting.lastUpdate! + 1 }
  await admin.call('updateObjects', { records: [Topic.copy(waiting, rejected)] })
  await vi.waitFor(() => expect(lines).toHaveLength(3), slowly)
})

test('what a learner answers on one device is told to the others', async () => {
  const phone = await learner('two-devices', servers[0])
  const tablet = new Device(servers[1].address)
  await tablet.signIn('two-devices')
  const streams = await Promise.all([phone, tablet].map(openStream))
  const path = `learner/${phone.userId}`
  for (const { lines, subscribe } of streams) {
    await subscribe(path)
    await vi.waitFor(() => expect(lines).toHaveLength(2), slowly)
  }
  // Fetching after the answer brings the device's mark up to date. The news that the other device
  // hears must have this same mark, since it asks for changes by it.
  const answer = async (device: Device, cardId: string) => {
    await device.call('updateCardProgress', { records: [device.progress(cardId)] })
    await device.call('getCardsProgress', {
      parentId: '-1',
      userId: device.userId,
      appId,
      since: 0,
    })
    return { path, news: { mark: device.mark } }
  }
  const first = await answer(phone, '1')
  await vi.waitFor(() => expect(streams[1]!.lines.at(-1)).toEqual(first), slowly)
  const second = await answer(tablet, '2')
  await vi.waitFor(() => expect(streams[0]!.lines.at(-1)).toEqual(second), slowly)
  // Name, path and one piece of news each. A fourth line would mean that a device was told of its
  // own answer, which the sender's session is there to prevent.
  expect(streams.map(({ lines }) => lines.length)).toEqual([3, 3])
  for (const stream of streams) stream.close()
})

test('nobody hears what is for others, and a made-up request opens nothing', async () => {
  const [mai, eve] = [await learner('mai-anh'), await learner('eve-moss')]
  const stream = await openStream(eve)
  // The reply is 204 although one path belongs to somebody else. That it wasn't granted shows
  // below, where just Eve's own path is confirmed.
  expect(await stream.subscribe(`user/${mai.userId}`, `user/${eve.userId}`)).toBe(204)
  const line = { path: `user/${eve.userId}` }
  await vi.waitFor(() => expect(stream.lines.slice(1)).toEqual([line]), slowly)
  expect(await stream.subscribe('a path')).toBe(400)
  expect(
    (await openStream(Object.assign(new Device(eve.address), { session: 'short' }))).status,
  ).toBe(400)
  stream.close()
  await stream.ended
})

test('a stream that nobody reads ends without harm, also if it is still asked for news', async () => {
  const device = new Device(servers[0].address)
  const { hostname, port } = new URL(device.address)
  // A plain socket can stop reading, whereas fetch might go on taking in data by itself.
  const socket = openSocket(Number(port), hostname)
  const headers = `Host: x\r\n${sessionHeader}: ${device.session}\r\nContent-Length: 0`
  socket.write(`POST /tavrin/live HTTP/1.1\r\n${headers}\r\n\r\n`)
  const [reply] = await once(socket.setEncoding('utf8'), 'data')
  socket.pause()
  const stream = /"stream":"(.*?)"/.exec(String(reply))![1]!
  // Long paths make long confirmations, which fill the buffers sooner.
  const paths = Array.from({ length: 25 }, (_, id) => `topics/${id}${'0'.repeat(60)}`)
  // Removing and adding the same paths makes the server confirm them again, so each request gives
  // the stalled stream more to send.
  const change = (add: readonly string[], remove: readonly string[]) =>
    fetch(`${device.address}/tavrin/live/paths`, {
      method: 'POST',
      headers: { [sessionHeader]: device.session, 'Content-Type': 'text/plain' },
      body: JSON.stringify({ stream, add, remove }),
    })
  // The spy still calls the real method. It is there for its contexts, the responses written to,
  // which can be reached because the server runs in this process.
  const writing = vi.spyOn(ServerResponse.prototype, 'write')
  const responses = writing.mock.contexts as ServerResponse[]
  // writableLength counts what Node still holds because the system's own buffers take no more.
  const isFull = () => responses.some(({ writableLength }) => writableLength > 10_000)
  // Until the machine takes over no more of it.
  while (!isFull()) await Promise.all([change(paths, paths), change(paths, paths)])
  writing.mockRestore()
  // Together with the stalled stream, this session now has opened 21. A request for the stalled
  // one must still be answered, and news must still reach the others.
  const others = await Promise.all(Array.from({ length: 20 }, () => openStream(device)))
  expect((await change(['topics/7'], [])).status).toBe(204)
  await others[0]!.subscribe('topics/7')
  await vi.waitFor(() => expect(others[0]!.lines).toHaveLength(2), slowly)
  for (const { close } of others) close()
  socket.destroy()
})

test('one address opens only so many streams, and none with a long request', async () => {
  const { address } = servers[0]
  const guests = await Promise.all(
    Array.from({ length: 103 }, () => openStream(new Device(address))),
  )
  const refused = guests.filter(({ status }) => status !== 200)
  // Each guest has a session of its own but the address is the same, so 100 of the 103 get a
  // stream.
  expect(refused.map(({ status }) => status)).toEqual([429, 429, 429])
  const device = await learner('many-pages', servers[0])
  const pages = []
  // Opened one after another, so that it is certain which are the oldest. Of 22 pages the first
  // two end and 20 stay, although the guests' 100 streams are still open.
  for (let count = 0; count < 22; count++) pages.push(await openStream(device))
  await Promise.all([pages[0]!.ended, pages[1]!.ended])
  for (const stream of [...guests, ...pages]) stream.close()

  const headers = { [sessionHeader]: device.session, 'Content-Type': 'text/plain' }
  const request = { method: 'POST', headers, body: 'x'.repeat(10_000) }
  expect((await fetch(`${address}/tavrin/live`, request)).status).toBe(413)
})

test('where too many pages are open, whoever has the most gives up one', async () => {
  const store = openStore(':memory:')
  await createTables(store)
  const live = new Live(store, { learners: 4, guests: 0 })
  const ended: string[] = []
  const open = (id: string) => {
    const account = { id, status: 0 }
    const caller = { id, account, group: 'a school', session: id, mustBe() {} }
    const { signal } = new AbortController()
    const end = () => ended.push(id)
    return live.open(caller as unknown as Caller, () => {}, end, signal)
  }
  // Three pages of Ann and one of Bob fill the four places. Kim's page costs Ann one, leaving her
  // two, and Lea's costs her another. Now four learners have one page each.
  for (const id of ['ann', 'ann', 'ann', 'bob', 'kim', 'lea']) await open(id)
  expect(ended).toEqual(['ann', 'ann'])
  // Nobody has more pages than the others, so none is taken away. That holds for a newcomer and
  // also for Ann, who has one already.
  await expect(open('tom')).rejects.toThrow('Too many pages')
  await expect(open('ann')).rejects.toThrow('Too many pages')
  await live.close()
  await store.close()
})

test.runIf(inject('postgres'))(
  'who listens catches up once the database tells news again',
  async () => {
    const kim = await learner('kim-lee')
    const stream = await openStream(kim)
    await vi.waitFor(() => expect(stream.lines).toHaveLength(1), slowly)
    // A connection apart from those of the servers, since it is used to cut theirs. The query
    // leaves other databases alone.
    const database = new pg.Client({ connectionString: data.database })
    await database.connect()
    // The connection that listens asks something every half a minute, to see whether it is still there.
    await database.query(`SELECT pg_terminate_backend(pid) FROM pg_stat_activity
    WHERE (query LIKE 'LISTEN%' OR query = 'SELECT 1') AND datname = current_database()`)
    await database.end()
    // The server has to end the stream once it can't hear the database, or this would wait until
    // the test times out. A client that connects again then knows of the gap.
    await stream.ended
  },
)
