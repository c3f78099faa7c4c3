/*
 * Runs the service against two small local servers that play the outside services, and checks both
 * what learners get and what was asked of the others. The setup has a strict order: the servers
 * must listen before their ports are known, and the lookups need these addresses before the
 * service starts. Both servers log into `asked`, so an unchanged length proves that neither was
 * reached.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { sessionHeader } from '../../shared/wire/headers'
import { refusals } from '../../shared/wire/refusals'
import { startServer } from '../http/server'
import { lookupsOf } from '../outside/lookups'
import { emptyDatabase } from '../testing/database'
import { Device } from '../testing/device'

/**
 * With `latin1` each character becomes one byte, so the data begin with the bytes that mark a
 * JPEG. In UTF-8 each of these three would take two bytes.
 */
const picture = Buffer.from('\xff\xd8\xff picture', 'latin1')
const asked: string[] = []
let others: Server[]
let addresses: string[]
let data: Awaited<ReturnType<typeof emptyDatabase>>
let server: Awaited<ReturnType<typeof startServer>>
let learner: Device

/** Stands in for the services of others; the second one is a neighbour that nobody named. */
const answers: Record<string, () => { status?: number; body?: unknown; to?: string }> = {
  '/translate': () => ({
    body: { data: { translations: [{ translatedText: 'pomme' }, { translatedText: 'apfel' }] } },
  }),
  '/find': () => ({
    body: { items: [{ link: 'https://a.example/1.JPG' }, { link: 'https://a.example/2.gif' }, {}] },
  }),
  '/ads/getads': () => ({ body: [{ provider: 1, percent: 100, data: { banner: 'b' } }] }),
  '/picture.jpg': () => ({ body: picture }),
  '/moved.jpg': () => ({ status: 302, to: '/picture.jpg' }),
  '/neighbour.jpg': () => ({ status: 302, to: `${addresses[1]}/picture.jpg` }),
  '/page.jpg': () => ({ body: '<html>' }),
  '/broken': () => ({ status: 500 }),
}

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  others = [0, 1].map(() =>
    createServer((request, response) => {
      // The address is kept with its query, so that tests can compare exactly what was sent, while
      // the answer is chosen by the path alone.
      asked.push(request.url!)
      const { status = 200, body = '', to } = answers[request.url!.split('?')[0]!]!()
      response.writeHead(status, to ? { location: to } : {})
      response.end(Buffer.isBuffer(body) || typeof body === 'string' ? body : JSON.stringify(body))
    }),
  )
  // Port 0 lets the system pick a free port, which can be read only once the server listens.
  for (const other of others) await new Promise<void>(done => other.listen(0, '127.0.0.1', done))
  addresses = others.map(other => `http://127.0.0.1:${(other.address() as AddressInfo).port}`)
  data = await emptyDatabase()
  // Only the first server is named here. The second has the same answers, but no setting mentions
  // it.
  const lookups = lookupsOf({
    TRANSLATION_URL: `${addresses[0]}/translate`,
    TRANSLATION_KEY: 'secret',
    PICTURES_URL: `${addresses[0]}/find`,
    PICTURES_KEY: 'secret',
    PICTURES_ENGINE: 'engine',
    ADS_URL: `${addresses[0]}/ads`,
  })
  server = await startServer({ port: 0, database: data.database, appFolder: '/nowhere', lookups })
  learner = new Device(server.address)
  await learner.signUp('painter')
})
afterAll(async () => {
  // The service is closed before its database is removed.
  await server.close()
  data.remove()
  for (const other of others) other.close()
})

test('words and pictures are asked for with what the learner typed, and the key stays here', async () => {
  // The spaces and the `&` show whether the word is encoded: unencoded, the `&` would end the
  // parameter `q`. The language ids 16 and 21 must arrive as `en` and `fr`.
  const args = { word: 'red apple & co', from: 16, to: 21 }
  expect(await learner.call('translate', args)).toMatchObject({
    frontText: args.word,
    backText: 'pomme',
    backTexts: ['apfel'],
  })
  expect(asked.at(-1)).toBe('/translate?key=secret&q=red+apple+%26+co&source=en&target=fr')
  // Of the three items found, one ends in `.JPG` and passes regardless of case, one is a GIF, and
  // one has no link. Page 2 starts at result 2 * 10 + 1 = 21.
  expect(await learner.call('findPictures', { words: 'red apple', page: 2 })).toEqual([
    'https://a.example/1.JPG',
  ])
  expect(asked.at(-1)).toBe(
    '/find?key=secret&cx=engine&q=red+apple&searchType=image&alt=json&start=21',
  )
  const before = asked.length
  expect(await learner.call('findPictures', { words: '', page: 0 })).toEqual([])
  // A search without words succeeds, but must not cost a request.
  expect(asked).toHaveLength(before)
})

test('what advertisements there are is asked for without a word of the learner', async () => {
  const ads = await learner.call('getAds', { platform: 'ios' })
  expect(JSON.parse(ads!)).toEqual([{ provider: 1, percent: 100, data: { banner: 'b' } }])
  expect(asked.at(-1)).toBe('/ads/getads?appname=VEK&platform=ios&provider=0')
})

test('a service that fails, or that nobody set up, is told apart', async () => {
  const working = answers['/translate']!
  // Every translation fails until the working answer is put back below, which later calls rely on.
  answers['/translate'] = answers['/broken']!
  const code = (device: Device) =>
    device.call('translate', { word: 'apple', from: 16, to: 21 }).catch(error => error.code)
  expect(await code(learner)).toBe(refusals.noAnswer)
  answers['/translate'] = working
  // Started without `lookups`, so this service has nobody to ask for translations.
  const plain = await startServer({ port: 0, database: ':memory:', appFolder: '/nowhere' })
  expect(await code(new Device(plain.address))).toBe(refusals.notOffered)
  await plain.close()
})

test('a picture of the web is copied, but never from a neighbour of the service', async () => {
  // Returns the path of the copy, or the status if it was refused. The default is evaluated at
  // each call, so it finds the learner who signed up in `beforeAll`.
  const copy = async (address: string, { session } = learner) => {
    const query = `bucket=userdata&&fileUrlGoogle=${encodeURIComponent(address)}`
    const headers = { [sessionHeader]: session }
    const url = `${server.address}/web/uploadmedia?${query}`
    const answer = await fetch(url, { method: 'POST', headers })
    return answer.ok ? answer.text() : answer.status
  }
  const path = await copy(`${addresses[0]}/picture.jpg`)
  expect(path).toMatch(/^uploads\//)
  const kept = await fetch(`${server.address}/${path}`)
  expect(Buffer.from(await kept.arrayBuffer())).toEqual(picture)
  // The redirect stays on the same server and leads to the same picture, which gets the same path
  // again.
  expect(await copy(`${addresses[0]}/moved.jpg`)).toBe(path)

  // The next four attempts must be refused before any request goes out, whether the neighbour is
  // given by number or by name.
  const before = asked.length
  expect(await copy(`${addresses[1]}/picture.jpg`)).toBe(refusals.noAnswer)
  expect(await copy(`http://localhost:${new URL(addresses[1]!).port}/picture.jpg`)).toBe(502)
  expect(await copy('file:///etc/passwd')).toBe(refusals.impossible)
  // The address is one that worked above, so only the lack of an account can be the reason.
  expect(await copy(`${addresses[0]}/picture.jpg`, new Device(server.address))).toBe(401)
  expect(asked).toHaveLength(before)
  // Here the first address is allowed, and it's the target of the redirect that must be refused.
  expect(await copy(`${addresses[0]}/neighbour.jpg`)).toBe(refusals.noAnswer)
  // The name ends in `.jpg`, but the content is HTML, so the name alone isn't enough.
  expect(await copy(`${addresses[0]}/page.jpg`)).toBe(refusals.impossible)
})
