import { spawn } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { mkdtempSync, readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { findBrowser, findOldBrowser } from '../../scripts/browser'

const learners = 4
const updatesEach = 8
const root = join(import.meta.dirname, '../..')

/**
 * Opens the app while a new version takes over. Throws if a page stays empty, or if the old version stays. The browsers
 * run without a debugger, such as Playwright's, since that leaves some of these pages empty by itself.
 */
export async function updates() {
  await updateAll(findBrowser()!)
  const old = findOldBrowser()
  // This one opens pages only if a debugger could connect.
  if (old) await updateAll(old, '--remote-debugging-port=0')
}

async function updateAll(browser: string, ...flags: string[]) {
  await Promise.all(Array.from({ length: learners }, () => updateOften(browser, flags)))
  console.log(`${learners * updatesEach} updates in ${browser}: no page stayed empty`)
}

const usualFlags = [
  '--headless=new',
  '--no-sandbox',
  '--no-first-run',
  '--disable-gpu',
  '--disable-popup-blocking',
  // The driver is behind the pages that it opens, where its pauses would soon last a minute.
  '--disable-background-timer-throttling',
  '--disable-features=IntensiveWakeUpThrottling',
]

async function updateOften(browser: string, flags: readonly string[]) {
  const profile = mkdtempSync(join(tmpdir(), 'updates-'))
  const server = await publish()
  const { port } = server.address() as AddressInfo
  const driver = `http://127.0.0.1:${port}/driver`
  const args = [...usualFlags, ...flags, `--user-data-dir=${profile}`, driver]
  const child = spawn(browser, args, { stdio: 'ignore' })
  const ended = once(child, 'exit')
  // Also if another one fails.
  process.once('exit', () => child.kill())
  try {
    const end = await Promise.race([once(server, 'updated'), ended])
    if (end.length) throw new Error(`${browser} has ended`)
  } finally {
    child.kill()
    await ended
    server.close()
    server.closeAllConnections()
    await rm(profile, { recursive: true, maxRetries: 10, retryDelay: 200 })
  }
}

/** Serves the app, and a new version of it whenever the driver wants one. */
async function publish() {
  let version = 0
  const steps = new EventEmitter()
  let installing: Promise<unknown> | undefined
  let finishing: Promise<unknown> | undefined
  const orders: Record<string, (detail: string) => unknown> = {
    '/publish'() {
      if (version === updatesEach) server.emit('updated')
      installing = once(steps, 'installing')
      finishing = once(steps, 'finishing')
      return ++version
    },
    '/wait-for-install': () => installing,
    '/finish-install'() {
      // The page that was just opened is answered before, while or after the new version takes over.
      void setTimeout(Math.random() * 300).then(() => steps.emit('finishing'))
    },
    '/fail': detail => server.emit('error', new Error(detail)),
  }
  const server = createServer(async ({ method, url = '' }, response) => {
    const { pathname, search } = new URL(url, 'http://localhost')
    const order = orders[pathname]
    if (order) return response.end(String(await order(decodeURIComponent(search.slice(1)))))
    // The app's calls to the study service, which is away.
    if (method === 'POST') return response.writeHead(503).end()
    // The last file that an installation loads.
    if (version && pathname.endsWith(`~${version}.js`) && pathname.startsWith('/assets/worker-')) {
      steps.emit('installing')
      await finishing
    }
    try {
      const body = fileOf(pathname, version)
      response.setHeader('Cache-Control', 'no-cache')
      response
        .setHeader('Content-Type', types[extname(pathname)] ?? 'application/octet-stream')
        .end(body)
    } catch {
      response.writeHead(404).end()
    }
  })
  await once(server.listen(0), 'listening')
  return server
}

const types: Record<string, string> = {
  '': 'text/html',
  '.css': 'text/css',
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
}

/** A file of the built app. In each version, all scripts have other names, as after a change of the first one. */
function fileOf(path: string, version: number) {
  if (path === '/driver') return '<script type="module" src="/updates-driver.js"></script>'
  if (path.startsWith('/updates-')) return readFileSync(join(import.meta.dirname, path))
  const name = path === '/' ? 'index.html' : path.replace(/~\d+/, '')
  const content = readFileSync(join(root, 'dist', name))
  if (!/\.(html|js|css)$/.test(name)) return content
  const own = /~(\d+)/.exec(path)?.[1] ?? version
  return content
    .toString()
    .replace(/-[\w-]{8}(?=\.(js|css)\b)/g, `$&~${own}`)
    .replace(/(?<=const version = '|"\/\?)/g, `${own}-`)
    .replace(/(?<=name="build-time" content=")[^"]*/, String(own))
    .replace('</head>', '<script type="module" src="/updates-probe.js"></script></head>')
}
