import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, type Page } from '@playwright/test'
import type { AxeResults } from 'axe-core'
import { openMenu, register } from './accounts'
import { answerWrong, button, heading, open, test } from './app'

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** What axe finds on the page: missing names and headings, low contrasts, areas that keys can't scroll. */
async function problemsOn(page: Page) {
  await page.evaluate(axe)
  const { violations } = (await page.evaluate('axe.run()')) as AxeResults
  return violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html).join('\n')}`)
}

/** Repeated for a while, since contrasts are wrong while something fades in. */
const check = (page: Page, screen: string) =>
  expect
    .configure({ soft: true })
    .poll(() => problemsOn(page), { message: screen, timeout: 5000 })
    .toEqual([])

test('screens can be used with keys and screen readers', async ({ page }) => {
  test.slow()
  await page.route('**/assets/*.js', route => route.abort())
  await page.reload()
  await check(page, 'start')
  await page.unroute('**/assets/*.js')
  await open(page)
  await check(page, 'home')
  await button(page, 'Search').tap()
  await page.getByRole('searchbox').fill('asia')
  await check(page, 'search')
  await button(page, 'Close').tap()

  await button(page, /^Physics/).tap()
  await expect(heading(page, 'Physics')).toBeVisible()
  await check(page, 'folder')
  await button(page, 'See all').first().tap()
  await check(page, 'topic')
  await button(page, 'Theory').tap()
  await expect(page.getByRole('article')).toBeVisible()
  await check(page, 'theory')
  await button(page, 'Start').tap()
  await check(page, 'question')
  await answerWrong(page)
  await check(page, 'explanation')

  await open(page)
  await button(page, /^Review calendar/).tap()
  await check(page, 'calendar')
  await button(page, 'Back').tap()
  for (const entry of ['Classes', 'Statistics', 'Settings', 'About']) {
    await openMenu(page, entry)
    await check(page, entry)
    await button(page, 'Back').last().tap()
  }

  await page.getByRole('tab', { name: 'My Data' }).tap()
  await expect(heading(page, 'Login')).toBeVisible()
  await check(page, 'login')
  await register(page, 'axe-ann', 'Ann')
  await check(page, 'own topics')
  for (const entry of ['Discussion', 'Friend activities', 'Chat']) {
    await openMenu(page, entry)
    await check(page, entry)
    await button(page, 'Back').last().tap()
  }
})
