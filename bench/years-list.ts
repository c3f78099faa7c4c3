/*
 * Finds the longest frame while a phone-sized page scrolls through 2,000 notices. A server starts
 * on a new database, an account signs up, the notices are written straight into the store, and the
 * page then logs in and scrolls. The order matters: signing up gives the user id that the notices
 * need as receiver, and they have to be stored before the page loads them.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Page } from '@playwright/test'
import { startServer } from '../server/http/server'
import { openStore } from '../server/store/open-store'
import { appId, Device } from '../server/testing/device'
import { noticeEvents } from '../shared/people/notices'
import { passwordValue } from '../shared/wire/password'
import type { Row } from './bench'

const notices = 2000
const hourMs = 3_600_000
const account = 'yearslong'
const password = 'secret1'

/** Scrolls through the notices of years, as fast as a learner who looks for the oldest. */
export async function yearsList(browser: Browser): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'years-list-'))
  const database = join(folder, 'service.sqlite')
  // Port 0 lets the system choose a free port, so the address has to be taken from the server.
  const server = await startServer({ port: 0, database })
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
  })
  try {
    const device = new Device(server.address)
    await device.signUp(account, { password: passwordValue(account, password) })
    await fill(database, device.userId)
    const page = await context.newPage()
    await openNotices(page, server.address)
    return [
      {
        name: `longest frame while ${notices} notices are scrolled to the end`,
        ours: await longestFrame(page),
        aim: 100,
        unit: 'ms',
      },
    ]
  } finally {
    // The page goes first, then the server, and the folder last, as the server uses the database
    // in it.
    await context.close()
    await server.close()
    rmSync(folder, { recursive: true })
  }
}

async function fill(database: string, receiverId: string) {
  // A second store on the file that the running server uses; it is closed again before the page
  // opens.
  const store = openStore(database)
  const { kind, type } = noticeEvents.friend
  await store.write(async () => {
    for (let index = 0; index < notices; index++) {
      const senderId = `sender-${index}`
      // Notices lie an hour apart, going back from now: index 0 is one hour old, index 1999 is
      // 2,000 hours old. Ids rise meanwhile, so the newest notice has the lowest id.
      const sendTime = Date.now() - (index + 1) * hourMs
      const content = JSON.stringify({ type, event: 'friend', FRIEND_NAME: `Learner ${index}` })
      await store.put('Notice', {
        ...{ id: String(1_000_000 + index), appId, senderId, receiverId, objectId: '' },
        ...{ content, kind, sendTime, sentAt: sendTime, status: 1 },
      })
    }
  })
  await store.close()
}

async function openNotices(page: Page, address: string) {
  // A name also matches buttons that merely contain it, so several may fit; the last in the
  // document is taken.
  const button = (name: string) => page.getByRole('button', { name }).last()
  await page.goto(address)
  await page.locator('#cover').waitFor({ state: 'detached' })
  await button('Menu').click()
  await button('Login').click()
  await page.getByRole('textbox', { name: 'Account' }).fill(account)
  await page.getByRole('textbox', { name: 'Password' }).fill(password)
  await button('Login').click()
  await page.locator('app-login').waitFor({ state: 'detached' })
  await button('Notifications').click()
  await page.getByText('Learner 0 ').waitFor()
}

/** Looks at one element only: a locator would search all rows each time, which takes longer than a frame. */
const isAtEnd = () => {
  const panel = document.querySelector('app-notices')?.shadowRoot
  const list = panel?.querySelector('app-listing')?.shadowRoot
  // As long as a part isn't rendered, the result is undefined, which counts as not being at the
  // end.
  return list?.querySelector('.edge')?.matches(':not([data-more])')
}

/** In milliseconds. */
async function longestFrame(page: Page) {
  await page.evaluate(readFileSync(join(import.meta.dirname, 'frames.js'), 'utf8'))
  // The wheel acts on what is under the mouse, so it is first placed in the middle of the 390
  // pixels of width.
  await page.mouse.move(195, 500)
  while (!(await page.evaluate(isAtEnd))) await page.mouse.wheel(0, 2000)
  return page.evaluate(() => (window as unknown as { longestFrame: number }).longestFrame)
}
