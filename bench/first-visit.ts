import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Browser } from '@playwright/test'
import { median, type Row } from './bench'

const runs = 5

/** A slow 4G connection, and the CPU of a simple phone. */
const network = {
  offline: false,
  latency: 150,
  downloadThroughput: 200_000,
  uploadThroughput: 94_000,
}
export const slowdown = 4

/** The time from an empty browser to the first question, compared with a plain download of the same size. */
export async function firstVisit(browser: Browser, address: string): Promise<Row[]> {
  const times = { bare: [] as number[], app: [] as number[] }
  for (let run = 0; run < runs; run++) {
    const { time, bytes } = await visit(browser, address)
    times.app.push(time)
    times.bare.push(await download(browser, address, bytes))
  }
  const { home, rest } = await firstScripts(address)
  const ours = median(times.app)
  return [
    {
      name: 'first question on slow 4G, against the same bytes alone',
      baseline: median(times.bare),
      ours,
      // The rest is the work of a simple phone, which draws home and the question.
      aim: 2,
    },
    { name: 'the same by itself', ours: ours / 1000, aim: 2.5, unit: 's' },
    { name: 'script that home waits for, compressed', ours: sizeOf(home), aim: 125 },
    { name: 'the same for the first question', ours: sizeOf([...home, rest]), aim: 160 },
  ]
}

async function visit(browser: Browser, address: string) {
  const { page, session, close } = await slowPage(browser)
  let bytes = 0
  session.on('Network.dataReceived', ({ encodedDataLength }) => {
    bytes += encodedDataLength
  })
  await page.addInitScript({ path: join(import.meta.dirname, 'tap-through.js') })
  await page.goto(address, { waitUntil: 'commit' })
  const hasQuestion = () => (window as unknown as { questionAt?: number }).questionAt
  const time = await (await page.waitForFunction(hasQuestion, null, { timeout: 0 })).jsonValue()
  await close()
  return { time: Number(time), bytes }
}

/**
 * The scripts that the page names, which home waits for, and the one that the first question needs besides. A browser
 * test plays the first game with these alone; others may arrive before its first question, but it doesn't wait for them.
 */
async function firstScripts(address: string) {
  const load = async (path: string) =>
    Buffer.from(await (await fetch(new URL(path, address))).arrayBuffer())
  const paths = String(await load('/')).match(/(?<=(?:src|href)=")[^"]+\.js(?=")/g) ?? []
  const home = await Promise.all(paths.map(load))
  const [path] = /assets\/first-question-[^"]+\.js/.exec(home.join('')) ?? []
  if (!path) throw new Error('The page does not load the first question')
  return { home, rest: await load(`/${path}`) }
}

/** In KB. */
const sizeOf = (scripts: readonly Buffer[]) =>
  scripts.reduce((sum, script) => sum + gzipSync(script).length, 0) / 1024

/** The time to download this number of bytes on an otherwise empty page. */
async function download(browser: Browser, address: string, bytes: number) {
  const { page, close } = await slowPage(browser)
  await page.goto(`${address}/empty/bytes.html`)
  const time = await page.evaluate(async length => {
    const headers = { Range: `bytes=0-${length - 1}` }
    await (await fetch('bytes', { headers })).arrayBuffer()
    return performance.now()
  }, bytes)
  await close()
  return time
}

async function slowPage(browser: Browser) {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
  const page = await context.newPage()
  const session = await context.newCDPSession(page)
  await session.send('Network.enable')
  await session.send('Network.emulateNetworkConditions', network)
  await session.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  return { page, session, close: () => context.close() }
}
