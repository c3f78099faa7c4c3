import { mkdtempSync, rmSync } from 'node:fs'
import { connect, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { appId, Device } from '../server/testing/device'
import { Card } from '../shared/records'
import type { Id } from '../shared/records/fields'
import { sessionHeader } from '../shared/wire/headers'
import { writeRequest } from '../shared/wire/wire'
import type { Bench } from './bench'
import { startService } from './start-service'

const seconds = 20

/** How long others at the same address have to wait while some take replies, or send requests, bit by bit. */
export const slow: Bench = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'slow-'))
  const { address, child } = await startService('ours', join(folder, 'study.sqlite'))
  try {
    const readers = await Promise.all(
      Array.from({ length: 4 }, async (_, index) => {
        const device = new Device(address)
        await device.signUp(`slow-reader-${index}`)
        return { device, ids: await addLongCards(device) }
      }),
    )
    const senders = await Promise.all(
      Array.from({ length: 8 }, async (_, index) => {
        const device = new Device(address)
        await device.signUp(`slow-sender-${index}`)
        return device
      }),
    )
    const calm = new Device(address)
    await calm.signUp('calm-carl')

    const reading = readers.flatMap(({ device, ids }) => {
      const body = writeRequest('/', 'getSpecificCardsById', { ids, missingIds: [], since: -1 })
      return Array.from({ length: 3 }, () => takeSlowly(open(address, device, body.length, body)))
    })
    const besideReaders = await longestWait(calm)
    for (const end of reading) end()
    const sending = senders.flatMap(device =>
      [5_900_000, 2_400_000].map(length => sendSlowly(open(address, device, length, '7'))),
    )
    const besideSenders = await longestWait(calm)
    for (const end of sending) end()
    return [
      { name: 'longest wait beside slow readers', ours: besideReaders, aim: 1, unit: 's' },
      { name: 'longest wait beside slow senders', ours: besideSenders, aim: 1, unit: 's' },
    ]
  } finally {
    child.kill()
    rmSync(folder, { recursive: true })
  }
}

/** Gives somebody own cards of 7.5 million characters. */
async function addLongCards(device: Device) {
  const ids: Id[] = []
  for (let count = 0; count < 4; count++) {
    // Equal texts would be sent only once.
    const frontText = String(count).repeat(1_900_000)
    const card = Card.create({ frontText, parentId: '-100' })
    ids.push((await device.call('addNewCardServer', { card }))!.id!)
  }
  return ids
}

function open(address: string, { session }: Device, length: number, start: string) {
  const { hostname, port } = new URL(address)
  const socket = connect(Number(port), hostname).on('error', () => {})
  const headers = `Host: x\r\n${sessionHeader}: ${session}\r\nContent-Length: ${length}`
  socket.write(`POST /tavrin/dataservice HTTP/1.1\r\n${headers}\r\n\r\n${start}`)
  return socket.pause()
}

const takeSlowly = (socket: Socket) => slowly(socket, () => socket.read(1000))
const sendSlowly = (socket: Socket) => slowly(socket, () => socket.write('x'))

function slowly(socket: Socket, step: () => void) {
  const timer = setInterval(() => !socket.destroyed && step(), 200)
  return () => {
    clearInterval(timer)
    socket.destroy()
  }
}

/** Of saving much and loading it again, in seconds. */
async function longestWait(device: Device) {
  const cardIds = Array.from({ length: 300 }, (_, id) => String(id))
  const records = cardIds.map(id => device.progress(id))
  const end = performance.now() + seconds * 1000
  let longest = 0
  while (performance.now() < end) {
    const start = performance.now()
    await device.call('updateCardProgress', { records })
    await device.call('getProgressOfCards', { userId: device.userId, cardIds, appId })
    longest = Math.max(longest, performance.now() - start)
  }
  return longest / 1000
}
