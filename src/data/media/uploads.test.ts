import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { mediaAddress } from '../../../shared/basics/media'
import { refusalHeader } from '../../../shared/wire/wire'
import { mediaFiles } from '../../device/media-files'
import { network } from '../../device/network'
import { connect } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { restoreUser } from '../account/account'
import { signUp } from '../account/registration'
import { learner } from '../learner/learner'
import { useDatabases } from '../sync/databases'
import { mediaSource } from './files'

const uploadFolder = mkdtempSync(join(tmpdir(), 'uploads-'))
let server: Awaited<ReturnType<typeof startServer>>
const online = vi.spyOn(network, 'isOnline', 'get')

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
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
  const path = await learner().uploads.add(picture(`${text} ${Math.random()}`))
  online.mockReturnValue(true)
  return path
}
const picture = (text: string) => new Blob([new Uint8Array([255, 216, 255]), text])
const statusOf = async (path: string) => (await fetch(`${server.address}/${path}`)).status
const isOnlyHere = async (path: string) =>
  (await mediaSource(mediaAddress(path))).startsWith('data:image/jpeg;base64,')

test('a picture made without a network shows at once, and reaches the service with the account', async () => {
  const path = await learner().uploads.add(picture(`taken by a guest ${Math.random()}`))
  expect([await isOnlyHere(path), await statusOf(path)]).toEqual([true, 404])

  online.mockReturnValue(true)
  const account = { account: 'lan_anh', name: 'Lan Anh', email: 'lan@example.org' }
  await signUp({ ...account, password: 'geheim12', confirmation: 'geheim12' })
  await expect.poll(() => isOnlyHere(path)).toBe(false)
  expect(await statusOf(path)).toBe(200)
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
      const isLost = ((request.body as FormData).get('file') as File).name === lost
      return isLost
        ? Promise.reject(new TypeError('The connection broke'))
        : fetch(address, request)
    },
  })
  const ends = await Promise.allSettled([lost, sent, lost].map(path => uploads.send(path)))
  expect(ends.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'rejected'])
  expect([await statusOf(lost), await statusOf(sent)]).toEqual([404, 200])

  connect({ fetch })
  await uploads.send(lost)
  expect([await statusOf(lost), await isOnlyHere(lost)]).toEqual([200, false])
  await expect(uploads.add(new Blob(['<svg>']))).rejects.toThrow()
})

test('what a proxy refuses is sent again later; what the service refuses stays here', async () => {
  const { uploads } = learner()
  const refuse = (headers = {}) =>
    connect({ fetch: async () => new Response('Too Large', { status: 413, headers }) })
  const later = await addOffline('later')
  refuse()
  await uploads.sendAll()
  connect({ fetch })
  await uploads.sendAll()
  expect(await statusOf(later)).toBe(200)

  const never = await addOffline('never')
  refuse({ [refusalHeader]: '413' })
  await uploads.sendAll()
  connect({ fetch })
  await uploads.sendAll()
  expect([await statusOf(never), await isOnlyHere(never)]).toEqual([404, true])
})

test('a file that the service has lost is sent again from the copy on the device', async () => {
  const copies = new Map<string, Blob>()
  vi.spyOn(mediaFiles, 'areHere', 'get').mockReturnValue(true)
  vi.spyOn(mediaFiles, 'save').mockImplementation(async (name, file) => void copies.set(name, file))
  vi.spyOn(mediaFiles, 'read').mockImplementation(async name => copies.get(name))
  const { uploads } = learner()
  const path = await addOffline('lost')
  await uploads.sendAll()
  expect(await statusOf(path)).toBe(200)
  rmSync(join(uploadFolder, basename(path)))
  await uploads.sendAgain()
  await uploads.sendAll()
  expect(await statusOf(path)).toBe(200)
})
