import { randomBytes } from 'node:crypto'
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import type { BrowserContext } from '@playwright/test'
import { startServer } from '../server/http/server'
import { type Bench, median } from './bench'
import { firstVisit } from './first-visit'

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
    const script = await scriptOfFirstVisit(context, server.address)
    const times = { empty: [] as number[], app: [] as number[] }
    for (let run = 0; run < runs; run++) {
      times.empty.push(await timeOf(context, `${server.address}/empty/`, isOpen))
      times.app.push(await timeOf(context, server.address, isHome))
    }
    return [
      {
        name: 'opening the page to the topics of the home screen',
        baseline: median(times.empty),
        ours: median(times.app),
        aim: 1.5,
      },
      ...(await firstVisit(browser, server.address)),
      {
        name: 'script until the first question can show, compressed',
        ours: script / 1024,
        aim: 160,
      },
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

/** Returns the time since the page was opened, once it is ready. */
type Ready = () => number | false | null | undefined

async function timeOf(context: BrowserContext, address: string, isReady: Ready) {
  const page = await context.newPage()
  await page.goto(address, { waitUntil: 'commit' })
  const time = await (await page.waitForFunction(isReady)).jsonValue()
  await page.close()
  // The databases stay locked for a moment after the page was closed.
  await setTimeout(500)
  return Number(time)
}

/**
 * The size of all scripts loaded until the home screen of a first visit is shown, without SQLite and
 * its worker.
 */
async function scriptOfFirstVisit(context: BrowserContext, address: string) {
  const page = await context.newPage()
  // By address, since some are first fetched as plain files.
  const loading = new Map<string, Promise<number>>()
  page.on('response', response => {
    const { pathname, protocol } = new URL(response.url())
    if (protocol === 'blob:' || !pathname.endsWith('.js') || /worker|sqlite/.test(pathname)) return
    if (loading.has(pathname)) return
    loading.set(
      pathname,
      response.body().then(body => gzipSync(body).length),
    )
  })
  await page.goto(address, { waitUntil: 'commit' })
  await page.waitForFunction(isHome)
  const sizes = await Promise.all(loading.values())
  // Waits for the service worker, since later visits load the app from the device.
  await page.evaluate(() => navigator.serviceWorker.ready)
  await setTimeout(3000)
  await page.close()
  return sizes.reduce((sum, size) => sum + size, 0)
}
