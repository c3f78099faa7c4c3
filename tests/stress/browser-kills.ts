import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { chromium, type Page } from '@playwright/test'
import { findBrowser } from '../../scripts/browser'
import { startServer } from '../../server/http/server'

const learners = 5
const killsEach = 10
const longestGameMs = 10_000
const root = join(import.meta.dirname, '../..')

/**
 * Kills browsers while a game is being played. Throws if an answer that was marked is lost or counted
 * twice.
 */
export async function browserKills() {
  const folder = mkdtempSync(join(tmpdir(), 'browser-kills-'))
  const appFolder = join(folder, 'app')
  cpSync(join(root, 'dist'), appFolder, { recursive: true })
  cpSync(join(root, 'node_modules/@sqlite.org/sqlite-wasm/dist'), join(appFolder, 'sqlite'), {
    recursive: true,
  })
  cpSync(join(import.meta.dirname, 'count-answers.js'), join(appFolder, 'sqlite/count.js'))
  const server = await startServer({ port: 0, database: ':memory:', appFolder })
  try {
    const answers = await Promise.all(
      Array.from({ length: learners }, (_, index) =>
        playOften(join(folder, `profile-${index}`), server.address),
      ),
    )
    const sum = answers.reduce((a, b) => a + b)
    console.log(
      `${learners * killsEach} browsers killed in a game: all of ${sum} answers are there, once`,
    )
    // After a failure, the profiles are kept for analysis.
    rmSync(folder, { recursive: true, maxRetries: 10, retryDelay: 200 })
  } finally {
    await server.close()
  }
}

async function playOften(profile: string, address: string) {
  let marked = 0
  for (let kill = 0; kill <= killsEach; kill++) {
    const { page, end } = await startBrowser(profile)
    await open(page, address)
    const kept = await countAnswers(page, address)
    // The last tap may have been processed before its result was visible.
    if (kept !== marked && kept !== marked + 1) {
      end()
      throw new Error(`${marked} answers were marked on the screen, ${kept} are kept`)
    }
    marked = kept
    if (kill < killsEach) {
      await open(page, address)
      await play(page, address, () => marked++, end)
    }
    end()
    await setTimeout(500)
  }
  return marked
}

/** Starts a browser in its own process group, so that all of its processes can be killed together. */
async function startBrowser(profile: string) {
  const args = ['--headless=new', '--no-sandbox', '--no-first-run', '--disable-gpu']
  const child = spawn(
    findBrowser()!,
    [...args, '--remote-debugging-port=0', `--user-data-dir=${profile}`, 'about:blank'],
    { detached: true, stdio: ['ignore', 'ignore', 'pipe'] },
  )
  let said = ''
  while (!/listening on \S+\s/.test(said)) said += (await once(child.stderr, 'data'))[0]
  child.stderr.resume()
  const browser = await chromium.connectOverCDP(/listening on (\S+)/.exec(said)![1]!)
  const [context] = browser.contexts()
  let isRunning = true
  return {
    page: context!.pages()[0] ?? (await context!.newPage()),
    end() {
      if (isRunning) process.kill(-child.pid!, 'SIGKILL')
      isRunning = false
    },
  }
}

async function open(page: Page, address: string) {
  await page.goto(address)
  await page.locator('#cover').waitFor({ state: 'detached' })
  await page.locator('#stage > [aria-busy]').waitFor({ state: 'detached' })
}

/** Reads the learner's total directly from the database. */
async function countAnswers(page: Page, address: string) {
  await page.goto(`${address}/sqlite/count.js`)
  return page.evaluate(
    () =>
      new Promise<number>((resolve, reject) => {
        const worker = new Worker('/sqlite/count.js', { type: 'module' })
        worker.onmessage = ({ data }) => resolve(data)
        worker.onerror = ({ message }) => reject(new Error(message))
      }),
  )
}

/** Answers questions until the browser is killed, which happens at a random time after the first answer. */
async function play(page: Page, address: string, onMark: () => void, end: () => void) {
  const button = (name: string | RegExp) =>
    page.getByRole('button', { name, exact: true }).filter({ visible: true }).last()
  const answer = page
    .locator('app-choice-question .choices button, app-statement-question .buttons button')
    .and(page.locator(':enabled'))
    .first()
  const result = page.getByRole('heading', { name: 'Practice result' })
  let isEnding = false
  try {
    for (;;) {
      await button(/^Mathematics/).click()
      await page.getByRole('heading', { name: 'Mathematics' }).waitFor()
      await button(/^See all/).click()
      await button('Start').click()
      await answer.waitFor()
      if (!isEnding) void setTimeout(Math.random() * longestGameMs).then(end)
      isEnding = true
      while (!(await result.isVisible())) {
        await answer.click()
        await setTimeout(Math.random() * 300)
        if (!(await button('Continue').isVisible())) continue
        onMark()
        await button('Continue').click()
      }
      await open(page, address)
    }
  } catch (error) {
    if (!/closed|crashed/.test(String(error))) throw error
  }
}
