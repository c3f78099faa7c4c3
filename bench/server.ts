import { createHash, randomInt } from 'node:crypto'
import { once } from 'node:events'
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openStore } from '../server/store/open-store'
import type { Store } from '../server/store/store'
import { createTables } from '../server/store/tables'
import { startPostgres } from '../server/testing/postgres'
import { CardProgress } from '../shared/records'
import { toRow } from '../shared/records/row'
import { writeRequest } from '../shared/wire/wire'
import { type Bench, compare, type Row } from './bench'
import { startService } from './start-service'

const appId = '4782475343560704'
export const learners = 1000
/** The number of learners for the test with two processes. */
const sharers = 200
const cardsEach = 100
export const requests = 2000
const connections = 8
const runs = 11

export const sessionOf = (learner: number) => `session of learner ${learner}`
const nameOf = (session: string) => createHash('sha256').update(session).digest('base64url')

const cardsOf = (learner: number, count: number, from = 0, lastUpdate = 1) =>
  Array.from({ length: count }, (_, index) =>
    CardProgress.create({
      id: `${from + index}_${learner}`,
      userId: String(learner),
      appId,
      cardId: String(from + index),
      parentId: '4782475343560705',
      boxNum: 2,
      history: [0, 1, 1],
      answerTimes: [1, 2, lastUpdate + 2],
      gamesPlayed: [3, 6],
      reviewDate: 1_700_000_000_000,
      lastUpdate,
    }),
  )

/** Creates a service database with 100,000 rows. The last ten of each learner are newer than mark 1. */
export async function fill(database: string, learners: number) {
  const store = openStore(database)
  const { cardProgress } = await createTables(store)
  await store.write(async () => {
    for (let learner = 0; learner < learners; learner++) {
      await addLearner(store, learner)
      await cardProgress.save(cardsOf(learner, cardsEach - 10), 1)
      await cardProgress.save(cardsOf(learner, 10, cardsEach), 2)
    }
  })
  await store.close()
}

const toCall = (body: string, learner: number) =>
  toBytes({
    path: '/tavrin/dataservice',
    session: sessionOf(learner),
    type: 'text/x-gwt-rpc',
    body,
  })

export async function addLearner(store: Store, learner: number) {
  const id = String(learner)
  await store.put('Account', { id, account: id, name: id, email: id, password: Buffer.from(id) })
  const session = nameOf(sessionOf(learner))
  await store.put('Session', { id: session, userId: id, usedAt: Date.now() })
}

/** A request that saves the answers to ten cards, and one that fetches the changes. */
const saving = (learner: number, time: number) =>
  toCall(
    writeRequest('/', 'updateCardProgress', { records: cardsOf(learner, 10, 0, time) }),
    learner,
  )
export const asking = (learner: number) =>
  toCall(
    writeRequest('/', 'getCardsProgress', {
      parentId: undefined,
      userId: String(learner),
      appId,
      since: 1,
    }),
    learner,
  )

type ToRequest = (learner: number, time: number) => string

interface Message {
  path: string
  session: string
  type: string
  body: string
}

/** Each request has its own client address, as behind a proxy. */
export const toBytes = ({ path, session, type, body }: Message) =>
  `POST ${path} HTTP/1.1\r\nHost: x\r\nX-Forwarded-For: 10.0.${randomInt(256)}.${randomInt(256)}\r\nX-Session: ${session}\r\nContent-Type: ${type}\r\nContent-Length: ${Buffer.byteLength(body)}\r\n\r\n${body}`

/**
 * Sends requests over a few raw connections, since a full HTTP client would use more CPU than the
 * servers.
 */
export async function sendAll(addresses: readonly string[], messages: readonly string[]) {
  const waiting = messages.values()
  await Promise.all(
    Array.from({ length: connections }, async (_, index) => {
      const port = Number(new URL(addresses[index % addresses.length]!).port)
      const socket = connect(port, '127.0.0.1').setEncoding('latin1')
      const replies = socket[Symbol.asyncIterator]()
      for (const message of waiting) {
        socket.write(message)
        let reply = ''
        while (!isWhole(reply)) reply += (await replies.next()).value
        if (!/^HTTP\/1.1 200/.test(reply) || reply.includes('//EX')) throw new Error(reply)
      }
      socket.destroy()
    }),
  )
}

function isWhole(reply: string) {
  const end = reply.indexOf('\r\n\r\n')
  if (end < 0) return false
  const length = /content-length: (\d+)/i.exec(reply)?.[1]
  return reply.length >= end + 4 + Number(length)
}

/** Compares the service with plain routes of the same framework that run the same statements. */
export const service: Bench = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const files = { ours: join(folder, 'ours.sqlite'), bare: join(folder, 'bare.sqlite') }
  await fill(files.ours, learners)
  copyFileSync(files.ours, files.bare)
  const [ours, bare] = await Promise.all([
    startService('ours', files.ours),
    startService('bare', files.bare),
  ])

  const route = (path: string, body: unknown, learner: number) =>
    toBytes({
      path,
      session: nameOf(sessionOf(learner)),
      type: 'application/json',
      body: JSON.stringify(body),
    })
  /** The requests are created in advance. Each run saves newer answers than the one before. */
  const measure = (toOurs: ToRequest, toBare: ToRequest) => {
    const start = Date.now() - runs * 1000
    const make = (toRequest: ToRequest) =>
      Array.from({ length: runs }, (_, run) =>
        Array.from({ length: requests }, (_, index) =>
          toRequest(index % learners, start + run * 1000 + index),
        ),
      ).values()
    const [toSend, toSendBare] = [make(toOurs), make(toBare)]
    return compare(
      () => sendAll([bare.address], toSendBare.next().value!),
      () => sendAll([ours.address], toSend.next().value!),
      runs,
    )
  }
  try {
    // Before the service has joined the answers that are saved, which makes its rows longer than the others.
    const changes = await measure(asking, learner =>
      route('/changes', [String(learner), 1, appId], learner),
    )
    const saved = await measure(saving, (learner, time) => {
      const rows = cardsOf(learner, 10, 0, time).map(card => toRow(CardProgress, card))
      return route('/save', rows, learner)
    })
    for (const [name, { ours }] of Object.entries({ saved, changes })) {
      console.log(`${name}: ${Math.round((requests / ours) * 1000)} requests a second`)
    }
    return [
      { name: `${requests} × save 10 card progresses`, ...saved, aim: 2.2 },
      { name: `${requests} × changes since`, ...changes, aim: 2.8 },
      ...(await twoProcesses()),
    ]
  } finally {
    ours.child.kill()
    bare.child.kill()
    rmSync(folder, { recursive: true })
  }
}

/** How much faster two processes with a shared PostgreSQL database are than one. */
async function twoProcesses(): Promise<Row[]> {
  const { url, stop } = await startPostgres()
  await fill(url, sharers)
  const services = [await startService('ours', url), await startService('ours', url)]
  const addresses = services.map(({ address }) => address)
  try {
    let time = Date.now() - 2 * runs * 1000
    const send = (to: readonly string[]) => {
      time += 1000
      const messages = Array.from({ length: requests }, (_, index) => {
        const learner = index % sharers
        return index % 4 ? asking(learner) : saving(learner, time)
      })
      return sendAll(to, messages)
    }
    const times = await compare(
      () => send(addresses.slice(0, 1)),
      () => send(addresses),
      runs,
    )
    return [{ name: `${requests} × both, two processes against one`, ...times, aim: 0.9 }]
  } finally {
    for (const { child } of services) {
      const ended = once(child, 'exit')
      child.kill()
      await ended
    }
    await stop()
  }
}
