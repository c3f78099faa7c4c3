/*
 * Follows uploads from the learner's device to a real server, which runs in this process with a
 * database in memory and a temporary folder. A mocked network state decides when files may leave,
 * and `connect` swaps the client's `fetch` to imitate slow, broken or refusing connections. The
 * tests share the server and the session and depend on their order: the first one signs up the
 * account that the later ones use. Each test that replaces `fetch` has to put the real one back.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { mediaAddress } from '../../../shared/basics/media'
import { text } from '../../../shared/texts'
import { refusalHeader } from '../../../shared/wire/headers'
import { refusals } from '../../../shared/wire/refusals'
import { beginAsGuest, beginSession, currentUser } from '../../core/session'
import { attempt, setUi } from '../../core/ui'
import { mediaFiles } from '../../device/media-files'
import { network } from '../../device/network'
import { connect, upload } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { restoreUser } from '../account/account'
import { signUp } from '../account/registration'
import { learner } from '../learner/learner'
import { useDatabases } from '../sync/databases'
import { mediaSource } from './files'
import { recordings } from './recordings'

const uploadFolder = mkdtempSync(join(tmpdir(), 'uploads-'))
let server: Awaited<ReturnType<typeof startServer>>
/**
 * Switching this off keeps a new file waiting on the device, so that a test can choose the moment
 * of sending.
 */
const online = vi.spyOn(network, 'isOnline', 'get')

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Port 0 lets the system pick a free port, so the client can be connected only after the server
  // has started and knows its address.
  server = await startServer({ port: 0, database: ':memory:', appFolder: '/nowhere', uploadFolder })
  connect({ base: `${server.address}/` })
  online.mockReturnValue(false)
  useDatabases(await openMemoryDatabases())
  await restoreUser()
})
afterAll(async () => {
  await server.close()
  rmSync(uploadFolder, { recursive: true })
})

/** Adds a file that isn't sent yet. */
async function addOffline(text: string) {
  online.mockReturnValue(false)
  // The random number makes the content of each picture new. Equal files get equal paths, so
  // without it a file from an earlier test could pass for this one.
  const path = await learner().uploads.add(picture(`${text} ${Math.random()}`))
  online.mockReturnValue(true)
  return path
}
/**
 * Begins like a JPEG, which is enough to be accepted and shown as `image/jpeg`. The text behind it
 * tells the pictures apart.
 */
const picture = (text: string) => new Blob([new Uint8Array([255, 216, 255]), text])
/**
 * Asks the server directly with the global `fetch`, so it sees what really arrived even while the
 * client's own `fetch` is replaced.
 */
const statusOf = async (path: string) => (await fetch(`${server.address}/${path}`)).status
/**
 * A picture that hasn't been sent is shown from its content, as a data address. Once the service
 * has it, the address is a different one.
 */
const isOnlyHere = async (path: string) =>
  (await mediaSource(mediaAddress(path))).startsWith('data:image/jpeg;base64,')

/** The browser's storage for files. */
function standInForCaches() {
  const files = new Map<string, Response>()
  const cache = {
    keys: async () => [...files.keys()].map(url => ({ url })),
    // Hands out a copy, because the body of a response can be read just once and the stored one
    // has to last.
    match: async (key: string | Request) => files.get(urlOf(key))?.clone(),
    put: async (key: string, file: Response) => void files.set(key, file),
    delete: async (key: string | Request) => files.delete(urlOf(key)),
  }
  vi.stubGlobal('caches', { open: async () => cache })
}
const urlOf = (key: string | Request) => (typeof key === 'string' ? key : key.url)

test('a picture made without a network shows at once, and reaches the service with the account', async () => {
  const path = await learner().uploads.add(picture(`taken by a guest ${Math.random()}`))
  expect([await isOnlyHere(path), await statusOf(path)]).toEqual([true, 404])
  standInForCaches()
  await recordings.save('7', new Blob(['the voice of a guest']))
  // Looks the recording up anew each time, under the user of that moment. After signing up it is
  // therefore found only if it was moved out of the guest's folder.
  const voice = async () => (await fetch((await recordings.find('7')) ?? 'data:,')).text()
  expect(await voice()).toBe('the voice of a guest')

  online.mockReturnValue(true)
  const account = { account: 'lan_anh', name: 'Lan Anh', email: 'lan@example.org' }
  await signUp({ ...account, password: 'geheim12', confirmation: 'geheim12' })
  // Signing up doesn't wait for the picture to be sent, so this asks repeatedly until it is.
  await expect.poll(() => isOnlyHere(path)).toBe(false)
  expect([await statusOf(path), await voice()]).toEqual([200, 'the voice of a guest'])
  vi.unstubAllGlobals()
})

test('a picture that a guest adds too still reaches the service', async () => {
  const user = currentUser()
  const file = picture(`of both ${Math.random()}`)
  online.mockReturnValue(false)
  const path = await learner().uploads.add(file)
  beginAsGuest()
  // The path follows from the content, so the guest and the account now wait to send the same
  // path. Neither entry may get in the way of the other.
  expect(await learner().uploads.add(file)).toBe(path)
  beginSession(user)
  online.mockReturnValue(true)
  await learner().uploads.sendAll()
  expect(await statusOf(path)).toBe(200)
})

test('a long recording gets the time that a slow connection needs', async () => {
  vi.useFakeTimers()
  // Fake timers don't drive the built-in timeout signal, so it is rebuilt on `setTimeout`, which
  // they do.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(ms => {
    const ending = new AbortController()
    setTimeout(() => ending.abort(new Error('No answer in time')), ms)
    return ending.signal
  })
  // At 8 KiB per second, the 2 MiB below take 256 seconds. The upload passes only if its time
  // limit grows with the file and is longer than that.
  const bytesPerSecond = 8 * 1024
  connect({
    fetch: (_address, { body, signal }) =>
      new Promise((resolve, reject) => {
        const { size } = (body as FormData).get('file') as File
        setTimeout(() => resolve(new Response('')), (size / bytesPerSecond) * 1000)
        signal!.addEventListener('abort', () => reject(signal!.reason))
      }),
  })
  const sent = upload(new Blob([new Uint8Array(2 * 1024 * 1024)]), 'long.mp3', 'userdata')
  // The clock has to run while the upload is awaited. Waiting for the upload first would never
  // end, since its answer hangs on a fake timer.
  await Promise.all([expect(sent).resolves.toBeUndefined(), vi.runAllTimersAsync()])
  connect({ fetch })
  vi.useRealTimers()
})

test('uploads that overlap end each in its own way, and one that failed can be tried again', async () => {
  const { uploads } = learner()
  online.mockReturnValue(false)
  const texts = ['first', 'second'].map(text => text + Math.random())
  const paths = await Promise.all(texts.map(text => uploads.add(picture(text))))
  online.mockReturnValue(true)
  const [lost, sent] = paths as [string, string]
  connect({
    fetch: (address, request) => {
      // The file travels under its path as its name, which is how this picks the one whose
      // connection breaks.
      const isLost = ((request.body as FormData).get('file') as File).name === lost
      return isLost
        ? Promise.reject(new TypeError('The connection broke'))
        : fetch(address, request)
    },
  })
  // The lost file is asked for twice while the other is under way. Both of its callers must learn
  // of the failure, and the file between them must still arrive.
  const ends = await Promise.allSettled([lost, sent, lost].map(path => uploads.send(path)))
  expect(ends.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'rejected'])
  expect([await statusOf(lost), await statusOf(sent)]).toEqual([404, 200])

  connect({ fetch })
  await uploads.send(lost)
  expect([await statusOf(lost), await isOnlyHere(lost)]).toEqual([200, false])
  // Content of a kind that isn't accepted is refused when it is added, not later when it is sent.
  await expect(uploads.add(new Blob(['<svg>']))).rejects.toThrow()
})

test('what a proxy refuses is sent again later; what the service refuses stays here', async () => {
  const { uploads } = learner()
  // The header marks an answer as coming from the service itself. A 413 without it may come from
  // something in between and says nothing final about the file.
  const refuse = (headers = {}, status = 413) =>
    connect({ fetch: async () => new Response('Too Large', { status, headers }) })
  const later = await addOffline('later')
  refuse()
  await uploads.sendAll()
  connect({ fetch })
  await uploads.sendAll()
  expect(await statusOf(later)).toBe(200)

  // The account is full, and then has room again.
  const files = [await addOffline('first'), await addOffline('second')]
  // A refusal by the service, but for lack of room, which can pass. Both files must stay in line
  // for the next attempt.
  refuse({ [refusalHeader]: '507' }, refusals.noRoom)
  await uploads.sendAll()
  connect({ fetch })
  await uploads.sendAll()
  expect(await Promise.all(files.map(statusOf))).toEqual([200, 200])

  const never = await addOffline('never')
  // The same status as the proxy's, now with the header, so it is final: the next round doesn't
  // send the file, yet the learner still sees it.
  refuse({ [refusalHeader]: '413' })
  await uploads.sendAll()
  connect({ fetch })
  await uploads.sendAll()
  expect([await statusOf(never), await isOnlyHere(never)]).toEqual([404, true])
})

test('whoever sends a picture that the service refuses reads so, and not that its receiver is gone', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // A set keeps each message once, so the check at the end is about which messages appeared and
  // not how often.
  const said = new Set<string>()
  setUi({ toast: text => said.add(text), ask: async () => undefined, loading: () => () => {} })
  /** The beginning of a GIF that has 65,535 pixels in each direction. */
  const huge = new Blob(['GIF89a', new Uint8Array([255, 255, 255, 255, 0, 0, 0])])
  online.mockReturnValue(false)
  const paths = [await learner().uploads.add(huge), await addOffline('one too many')]
  // The second argument is the message about a missing receiver. It must not appear when the
  // service has refused the file itself.
  const send = (path: string) => attempt(() => learner().uploads.send(path), text('personGone'))
  // The real server refuses this picture. The refusals after it come from a made-up answer for a
  // full account, and both kinds must lead to the same message.
  expect(await send(paths[0]!)).toBe(false)
  const full = { status: refusals.noRoom, headers: { [refusalHeader]: '507' } }
  connect({ fetch: async () => new Response('The account has no room for more files', full) })
  for (let time = 0; time < 2; time++) expect(await send(paths[1]!)).toBe(false)
  connect({ fetch })
  setUi(undefined)
  expect([...said]).toEqual([text('uploadRefused')])
})

test('a file that the service has lost is sent again from the copy on the device', async () => {
  const copies = new Map<string, Blob>()
  // Has to be in place before the picture is added and sent, so that a copy lands in the map from
  // which it can be read later.
  vi.spyOn(mediaFiles, 'areHere', 'get').mockReturnValue(true)
  vi.spyOn(mediaFiles, 'save').mockImplementation(async (name, file) => void copies.set(name, file))
  vi.spyOn(mediaFiles, 'read').mockImplementation(async name => copies.get(name))
  const { uploads } = learner()
  const path = await addOffline('lost')
  await uploads.sendAll()
  expect(await statusOf(path)).toBe(200)
  // Removes the file behind the server's back. The earlier status of 200 proves that it had
  // arrived, so a 200 at the end must come from a second upload.
  rmSync(join(uploadFolder, basename(path)))
  await uploads.sendAgain()
  await uploads.sendAll()
  expect(await statusOf(path)).toBe(200)
})
