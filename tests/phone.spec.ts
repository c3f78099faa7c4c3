import { expect } from '@playwright/test'
import { startServer } from '../server/server'
import { startSocialNetwork } from '../server/testing/social-network'
import { openMenu } from './accounts'
import { button, open, test } from './app'
import { enterShell } from './shell'

test('the app starts in a phone’s shell, and shows the advertisements that the service knows', async ({
  page,
}) => {
  const shell = await enterShell(page)
  await open(page)
  await expect(button(page, /^Start now/).first()).toBeVisible()
  expect(await shell.call('AdMob', 'showBanner')).toMatchObject({ adId: 'below' })
})

test('a learner signs in with the social network in the phone’s browser, which leads back', async ({
  context,
  page,
}) => {
  const network = await startSocialNetwork({ ann: { name: 'Ann Smith', friendIds: [] } }, 'ann')
  const server = await startServer({
    port: 0,
    database: ':memory:',
    appFolder: process.env.APP_FOLDER,
    social: network.settings,
  })
  const shell = await enterShell(page)
  await page.goto(server.address)
  await expect(page.locator('#cover')).toHaveCount(0)
  await openMenu(page, 'Login')
  await button(page, 'LOGIN WITH FACEBOOK').tap()
  const { url } = await shell.call('Browser', 'open')

  const browser = await context.newPage()
  await browser.goto(url!, { waitUntil: 'commit' })
  const link = await browser.getByRole('link', { name: 'VEK' }).getAttribute('href')
  expect(link).toMatch(/^com\.tavrin\.vek:\/\/back\?/)
  await shell.tell('App', 'appUrlOpen', { url: link!.replace(/state=[^&]*/, 'state=other') })
  await shell.tell('App', 'appUrlOpen', { url: link! })
  await expect(page.getByText('Hello Ann Smith')).toBeVisible()
  await shell.call('Browser', 'close')
  await server.close()
  await network.close()
})
