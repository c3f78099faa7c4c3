import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, type Page } from '@playwright/test'
import { startServer } from '../server/http/server'
import { openStore } from '../server/store/open-store'
import { newLearner, openMenu } from './accounts'
import { button, field, heading, open, tapInTab, test, waitOutDoubleTap } from './app'

const folder = mkdtempSync(join(tmpdir(), 'sets-'))
const database = join(folder, 'study.sqlite')
let server: Awaited<ReturnType<typeof startServer>>
test.beforeAll(async ({ appFolder }) => {
  server = await startServer({ port: 0, database, appFolder })
})
test.afterAll(async () => {
  await server.close()
  rmSync(folder, { recursive: true })
})

const myData = (page: Page) => page.getByRole('tab', { name: 'My Data' }).tap()

async function openMine(page: Page, name: string) {
  await open(page, server.address)
  await myData(page)
  const row = page.locator('app-topic-item', { hasText: name })
  await row.getByRole('button', { name: 'See all' }).or(row.locator('.main')).first().tap()
  await expect(heading(page, name)).toBeVisible()
}

async function fillCard(page: Page, front: string, back: string, hint: string) {
  await field(page, 'Front').fill(front)
  await field(page, 'Back').fill(back)
  await field(page, 'Explanation').fill(hint)
  await button(page, 'Save').tap()
}

test('debug', async ({ browser }) => {
  test.slow()
  const tess = await newLearner(browser, 'set-tess', 'Tess', server.address)
  await myData(tess)
  await tess.screenshot({ path: '/tmp/people-1.png' })
  await button(tess, 'Create Topic').tap()
  await tess.waitForTimeout(1000)
  await tess.screenshot({ path: '/tmp/people-2.png' })
})
