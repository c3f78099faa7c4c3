/*
 * Plays through a service that falls back to an older database. The database is copied before the
 * learner exists, and the copy is put back after ten answers, so that only the device still knows
 * the account and its practice. Registering again must bring both back to the service.
 */
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect } from '@playwright/test'
import { startServer } from '../server/http/server'
import { newLearner, signIn } from './accounts'
import { answerAll, beginSingles, button, open, test } from './app'

test('an account that a restored service lacks goes on with what lies on the device', async ({
  appFolder,
  browser,
  page: other,
}) => {
  const folder = mkdtempSync(join(tmpdir(), 'restore-'))
  const database = join(folder, 'study.sqlite')
  const copy = join(folder, 'copy.sqlite')
  const start = (port = 0) => startServer({ port, database, appFolder })
  let server = await start()
  const { address } = server
  await server.close()
  copyFileSync(database, copy)
  // Browsers keep stored data per origin, which includes the port, so later starts must reuse the
  // port that the first one was given.
  const port = Number(new URL(address).port)
  server = await start(port)

  const page = await newLearner(browser, 'lan_anh', 'Lan Anh', address)
  await beginSingles(page)
  await answerAll(page, 10)
  await server.close()
  // SQLite's side files belong to the newer database and must not be applied to the older copy.
  for (const ending of ['-wal', '-shm']) rmSync(database + ending, { force: true })
  copyFileSync(copy, database)
  server = await start(port)

  await open(page, address)
  await expect(page.getByText('Our server was restored from an older copy')).toBeVisible()
  await button(page, 'Register').tap()
  await expect(page.getByRole('textbox', { name: 'Account' })).toHaveValue('lan_anh')
  for (const name of ['Password', 'Confirm password']) {
    await page.getByRole('textbox', { name, exact: true }).fill('secret1')
  }
  await button(page, 'Register').tap()
  await button(page, 'Ok').tap()
  await expect(page.locator('app-login')).toHaveCount(0)

  // This page has its own context without the learner's data, so the ten questions it shows must
  // come from the service.
  await open(other, address)
  await button(other, 'Menu').tap()
  await button(other, 'Login').tap()
  await signIn(other, 'lan_anh')
  await expect(other.getByText('You practiced 10 questions today').first()).toBeVisible()
  await page.context().close()
  await server.close()
  rmSync(folder, { recursive: true })
})
