import { type Browser, expect, type Page } from '@playwright/test'
import { startServer } from '../server/server'
import { startSocialNetwork } from '../server/testing/social-network'
import { button, open, test } from './app'

/** A learner with a browser of their own. */
async function newLearner(browser: Browser, account: string, name: string) {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
  })
  const page = await context.newPage()
  await open(page)
  await openMenu(page, 'Login')
  await button(page, 'Register').tap()
  const form = { Account: account, 'Display name': name, Email: `${account}@example.org` }
  for (const [label, value] of Object.entries(form)) await page.getByLabel(label).fill(value)
  await page.getByLabel('Password', { exact: true }).fill('secret')
  await page.getByLabel('Confirm password').fill('secret')
  await button(page, 'Register').tap()
  await expect(page.getByText(`Hello ${name}`)).toBeVisible()
  await expect(page.locator('app-login')).toHaveCount(0)
  return page
}

async function openMenu(page: Page, entry: string) {
  await button(page, 'Menu').tap()
  await button(page, entry).tap()
}

test('two learners find each other, and see who is here', async ({ browser }) => {
  const ann = await newLearner(browser, 'ann-smith', 'Ann')
  const bob = await newLearner(browser, 'bob-brown', 'Bob')

  await openMenu(ann, 'Friend activities')
  await ann.locator('app-empty').getByRole('button', { name: 'Add friends' }).tap()
  await ann.getByRole('searchbox').fill('bob')
  await ann.getByRole('searchbox').press('Enter')
  const found = ann.locator('app-person', { hasText: 'Bob' })
  await found.getByRole('button', { name: 'Add friends' }).tap()
  await expect(found.getByRole('img', { name: 'Friends' })).toBeVisible()

  await button(ann, 'Back').tap()
  const friend = ann.locator('app-person', { hasText: 'Bob' })
  await expect(friend.getByRole('img', { name: 'Online' })).toBeVisible()
  await friend.tap()
  await expect(ann.locator('app-person-panel').getByText('Online')).toBeVisible()

  await openMenu(bob, 'Logout')
  await expect(bob.getByText('You have successfully been logged out!')).toBeVisible()
  await expect(ann.locator('app-person-panel').getByText('Last here')).toBeVisible()
})

test('a learner signs in with the social network', async ({ page }) => {
  const people = { ann: { name: 'Ann Smith', friendIds: [] } }
  const network = await startSocialNetwork(people, 'ann')
  const server = await startServer({
    port: 0,
    database: ':memory:',
    appFolder: process.env.APP_FOLDER,
    social: network.settings,
  })
  await page.goto(server.address)
  await expect(page.locator('#cover')).toHaveCount(0)
  await openMenu(page, 'Login')
  await button(page, 'LOGIN WITH FACEBOOK').tap()
  await expect(page.getByText('Hello Ann Smith')).toBeVisible()
  await expect(page.locator('app-login')).toHaveCount(0)
  await server.close()
  await network.close()
})
