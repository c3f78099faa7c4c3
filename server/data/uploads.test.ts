import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { uploadOf } from '../../shared/basics/upload-kind'
import { largestUpload } from '../../shared/basics/uploads'
import { refusalHeader, sessionHeader } from '../../shared/wire/headers'
import { startServer } from '../http/server'
import { openStore } from '../store/open-store'
import { emptyDatabase } from '../testing/database'
import { Device } from '../testing/device'

const uploadFolder = join(mkdtempSync(join(tmpdir(), 'uploads-')), 'of learners')
let data: Awaited<ReturnType<typeof emptyDatabase>>
let server: Awaited<ReturnType<typeof startServer>>
let learner: Device

beforeAll(async () => {
  data = await emptyDatabase()
  const { database } = data
  // As from settings with relative paths.
  const folder = relative('.', uploadFolder)
  server = await startServer({ port: 0, database, appFolder: '/nowhere', uploadFolder: folder })
  learner = new Device(server.address)
  await learner.signUp('painter')
})
afterAll(async () => {
  await server.close()
  data.remove()
  rmSync(join(uploadFolder, '..'), { recursive: true })
})

/** A file that begins with these letters. */
const file = (start: string, length = 100) =>
  Buffer.concat([Buffer.from(start, 'latin1'), Buffer.alloc(length)])
const jpeg = '\xff\xd8\xff'

async function upload(content: Buffer, device = learner, name = '../../picture.html') {
  const form = new FormData()
  form.append('bucket', 'userdata')
  form.append('file', new Blob([new Uint8Array(content)]), name)
  const headers = { [sessionHeader]: device.session }
  const sent = await fetch(`${server.address}/upload`, { method: 'POST', headers, body: form })
  expect(sent.headers.has(refusalHeader)).toBe(!sent.ok)
  return [sent.status, await sent.text()] as const
}

const read = (path: string) => fetch(`${server.address}/${path}`)

test('a file is kept under a name of its own, once, and given out as what it is', async () => {
  const kinds = [
    [jpeg, 'image/jpeg'],
    ['\x89PNG\r\n\x1a\n', 'image/png'],
    ['RIFF\x01\x02\n\x04WEBPVP8 ', 'image/webp'],
    ['ID3', 'audio/mpeg'],
    ['\x1aE\xdf\xa3', 'audio/webm'],
    ['\0\0\0 ftypiso5', 'audio/mp4'],
  ]
  for (const [start, type] of kinds) {
    const content = file(start!)
    const [status, path] = await upload(content)
    expect([status, path]).toEqual([200, uploadOf(content)?.path])
    expect(await upload(content)).toEqual([200, path])
    const answer = await read(path)
    expect(Buffer.from(await answer.arrayBuffer())).toEqual(content)
    expect(answer.headers.get('content-type')).toBe(type)
    expect(answer.headers.get('x-content-type-options')).toBe('nosniff')
    expect(answer.headers.get('content-security-policy')).toContain('sandbox')
  }
  expect(readdirSync(uploadFolder)).toHaveLength(kinds.length)
})

test('what is no picture, too large or from nobody is refused', async () => {
  const before = readdirSync(uploadFolder)
  const stranger = new Device(server.address)
  expect((await upload(file(jpeg, 5), stranger))[0]).toBe(401)
  for (const text of ['<svg onload="alert(1)">', '<html>', '', 'GIF']) {
    expect((await upload(file(text)))[0]).toBe(400)
  }
  expect((await upload(file(jpeg, largestUpload)))[0]).toBe(413)
  const plain = { method: 'POST', headers: { [sessionHeader]: learner.session }, body: 'picture' }
  expect((await fetch(`${server.address}/upload`, plain)).status).toBe(400)
  expect(readdirSync(uploadFolder)).toEqual(before)
})

test('a picture has no more pixels than phones can show, however short its file is', async () => {
  const big = 12_000
  const picture = (start: string, at: number, write: (bytes: Buffer, at: number) => void) => {
    const content = file(start)
    write(content, at)
    return content
  }
  const little = (bytes: Buffer, at: number) => {
    bytes.writeUInt16LE(big, at)
    bytes.writeUInt16LE(big, at + 2)
  }
  const large = [
    picture('\x89PNG\r\n\x1a\n\0\0\0\rIHDR', 16, (bytes, at) => {
      bytes.writeUInt32BE(big, at)
      bytes.writeUInt32BE(big, at + 4)
    }),
    picture('GIF89a', 6, little),
    // The first image is larger than the file says.
    picture('GIF89a\x01\0\x01\0\0\0\0!\xf9\x01\0\0,', 24, little),
    picture(`${jpeg}\xe0\0\x04\0\0\xff\xc2\0\x0b\x08`, 13, (bytes, at) => {
      bytes.writeUInt16BE(big, at)
      bytes.writeUInt16BE(big, at + 2)
    }),
    picture('RIFF\x01\x02\n\x04WEBPVP8 ', 26, little),
    picture('RIFF\x01\x02\n\x04WEBPVP8L', 21, (bytes, at) =>
      bytes.writeUInt32LE(big | (big << 14), at),
    ),
    picture('RIFF\x01\x02\n\x04WEBPVP8X', 24, (bytes, at) => {
      bytes.writeUIntLE(big, at, 3)
      bytes.writeUIntLE(big, at + 3, 3)
    }),
  ]
  const refused = [400, 'The picture has too many pixels']
  for (const content of large) expect(await upload(content)).toEqual(refused)
})

test('nobody reads what lies beside the uploads', async () => {
  writeFileSync(join(uploadFolder, '../secret'), 'secret')
  writeFileSync(join(uploadFolder, '.draft'), 'half')
  for (const path of [
    'uploads/..%2fsecret',
    'uploads/%2e%2e/secret',
    'uploads/.draft',
    'uploads/',
  ]) {
    expect((await read(path)).status).toBeGreaterThanOrEqual(400)
  }
})

test('somebody has only so many pictures of the web copied', async () => {
  const store = openStore(data.database)
  const name = `pictures copied by ${learner.userId}`
  await store.put('Attempt', { name, forgottenAt: Date.now() + 890_000 })
  await store.close()
  const copy = async () => {
    const address = `${server.address}/web/uploadmedia?fileUrlGoogle=nowhere`
    const headers = { [sessionHeader]: learner.session }
    return (await fetch(address, { method: 'POST', headers })).status
  }
  expect([await copy(), await copy()]).toEqual([400, 503])
})

test('an account is full some day, and others are not', async () => {
  const store = openStore(data.database)
  const full = { userId: learner.userId, name: 'all', bucket: '', size: 500 * 1024 * 1024, time: 1 }
  await store.put('Upload', full)
  await store.close()
  expect((await upload(file(jpeg, 7)))[0]).toBe(507)
  const other = new Device(server.address)
  await other.signUp('sculptor')
  expect((await upload(file(jpeg, 7), other))[0]).toBe(200)
})
