import { randomBytes } from 'node:crypto'
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { BrowserContext } from '@playwright/test'
import { startServer } from '../server/http/server'
import { type Bench, median } from './bench'
import { firstVisit, slowdown } from './first-visit'

const runs = 15
const root = join(import.meta.dirname, '..')

/** Compares the built app with an empty page that opens the same databases. */
export const start: Bench = async ({ browser }) => {
  const appFolder = mkdtempSync(join(tmpdir(), 'start-'))
  cpSync(join(root, 'dist'), appFolder, { recursive: true })
  addEmptyPage(join(appFolder, 'empty'))
  const server = await startServer({ port: 0, database: ':memory:', appFolder })
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
  try {
    await storeApp(context, server.address)
    const times = { empty: [] as number[], app: [] as number[], slow: [] as number[] }
    for (let run = 0; run < runs; run++) {
      times.empty.push(await timeOf(context, `${server.address}/empty/`, isOpen))
      times.app.push(await timeOf(context, server.address, isHome))
      times.slow.push(await timeOf(context, server.address, answersTaps, slowdown))
    }
    return [
      {
        name: 'opening the page to the topics of the home screen',
        baseline: median(times.empty),
        ours: median(times.app),
        aim: 1.5,
      },
      {
        name: 'coming back until home answers a tap, on a slow processor',
        ours: median(times.slow) / 1000,
        aim: 2,
        unit: 's',
      },
      ...(await firstVisit(browser, server.address)),
    ]
  } finally {
    await context.close()
    await server.close()
    rmSync(appFolder, { recursive: true })
  }
}

function addEmptyPage(folder: string) {
  cpSync(join(import.meta.dirname, 'empty'), folder, { recursive: true })
  writeFileSync(join(folder, 'bytes'), randomBytes(3_000_000))
  const sqlite = join(root, 'node_modules/@sqlite.org/sqlite-wasm/dist')
  cpSync(sqlite, join(folder, 'sqlite'), { recursive: true })
}

const isOpen = () => document.title === 'open' && performance.now()

const isHome = () => {
  const list = document.querySelector('app-home')?.shadowRoot?.querySelector('app-topic-list')
  const isCovered = document.querySelector('#cover:not(.leaving)') !== null
  return !isCovered && list?.shadowRoot?.querySelector('app-topic-item') && performance.now()
}

/** Home first shows a copy of itself, which holds taps back until the databases are open. */
const answersTaps = () => {
  const home = document.querySelector('app-home')
  const isCovered = document.querySelector('#cover:not(.leaving)') !== null
  const next = home?.shadowRoot?.querySelector('app-next-step')
  return !isCovered && next && home?.ariaBusy !== 'true' && performance.now()
}

/** Returns the time since the page was opened, once it is ready. */
type Ready = () => number | false | null | undefined

async function timeOf(context: BrowserContext, address: string, isReady: Ready, rate = 1) {
  const page = await context.newPage()
  const session = await context.newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate })
  await page.goto(address, { waitUntil: 'commit' })
  const time = await (await page.waitForFunction(isReady, null, { timeout: 0 })).jsonValue()
  await page.close()
  // The databases stay locked for a moment after the page was closed.
  await setTimeout(500)
  return Number(time)
}

/** Opens the app until the service worker has stored it, since later visits load it from the device. */
async function storeApp(context: BrowserContext, address: string) {
  const page = await context.newPage()
  await page.goto(address, { waitUntil: 'commit' })
  await page.waitForFunction(isHome)
  await page.evaluate(() => navigator.serviceWorker.ready)
  await setTimeout(3000)
  await page.close()
}
