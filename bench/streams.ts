/*
 * Starts two services on databases that are filled alike, opens one live connection per learner to
 * the second, and compares the two. The growth of the busy service's memory gives the cost of a
 * stream, and the same requests sent to both show the slowdown. The streams stay open until the
 * comparison is over.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { connect, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Bench } from './bench'
import { compare } from './bench'
import { asking, fill, learners, requests, sendAll, sessionOf, toBytes } from './server'
import { startService } from './start-service'

/** Opens a live connection like a page that shows ten friends. */
async function openStream(port: number, learner: number): Promise<Socket> {
  const session = sessionOf(learner)
  const message = (path: string, body: string) =>
    toBytes({ path, session, type: 'text/plain', body })
  const socket = connect(port, '127.0.0.1').setEncoding('utf8')
  socket.write(message('/tavrin/live', ''))
  // The server's first answer names the stream, and the second connection below needs that name to
  // add paths to it.
  const stream = await heard(socket, /"stream":"([^"]+)"/)
  // The remainder keeps the numbers in range: with 1,000 learners, number 995 gets 995 to 999 and
  // then 0 to 4. The first is the learner's own number.
  const friends = Array.from({ length: 10 }, (_, index) => (learner + index) % learners)
  const add = [`user/${learner}`, ...friends.map(friend => `presence/${friend}`)]
  const paths = connect(port, '127.0.0.1').setEncoding('utf8')
  paths.write(message('/tavrin/live/paths', JSON.stringify({ stream, add, remove: [] })))
  await heard(paths, /204/)
  paths.destroy()
  await heard(socket, new RegExp(`"presence/${friends.at(-1)}"`))
  return socket
}

const heard = (socket: Socket, wanted: RegExp) =>
  new Promise<string>(resolve => {
    // Text is collected, as what is wanted may arrive split between two pieces.
    let text = ''
    const listen = (piece: string) => {
      text += piece
      const found = wanted.exec(text)
      if (!found) return
      socket.off('data', listen)
      // Later data is read and ignored.
      socket.resume()
      // A pattern without a group gives an empty string, which is enough for callers that only
      // wait.
      resolve(found[1] ?? '')
    }
    socket.on('data', listen)
  })

/** The memory that a thousand open live connections need, and how much they slow the server down. */
export const streams: Bench = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const files = [join(folder, 'one.sqlite'), join(folder, 'other.sqlite')] as const
  for (const file of files) await fill(file, learners)
  const [quiet, busy] = [await startService('ours', files[0]), await startService('ours', files[1])]
  const messages = Array.from({ length: requests }, (_, index) => asking(index % learners))
  const port = Number(new URL(busy.address).port)
  // Filled while the streams open, so that a failure half-way still closes those in the list.
  const sockets: Socket[] = []
  try {
    // The same requests run once before the first reading of memory, so that what they take isn't
    // counted as the cost of streams.
    await sendAll([busy.address], messages)
    const before = await busy.memory()
    for (let learner = 0; learner < learners; learner++)
      sockets.push(await openStream(port, learner))
    // This is the growth for all streams together. The row below divides it by their number and by
    // 1024: 51,200,000 for 1,000 streams gives 50.
    const each = (await busy.memory()) - before
    const times = await compare(
      () => sendAll([quiet.address], messages),
      () => sendAll([busy.address], messages),
    )
    return [
      { name: `memory of each of ${learners} open streams`, ours: each / learners / 1024, aim: 50 },
      { name: `${requests} × changes since, beside ${learners} open streams`, ...times, aim: 1.2 },
    ]
  } finally {
    for (const socket of sockets) socket.destroy()
    quiet.child.kill()
    busy.child.kill()
    rmSync(folder, { recursive: true })
  }
}
