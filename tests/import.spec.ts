import { expect, type Page } from '@playwright/test'
import { button, heading, test } from './app'

async function signUp(page: Page) {
  await button(page, 'Register').tap()
  const password = 'geheim12'
  const fields = {
    Account: `ann-${Date.now() % 1e7}`,
    'Display name': 'Ann',
    Email: 'ann@example.org',
    Password: password,
    'Confirm password': password,
  }
  for (const [name, value] of Object.entries(fields)) {
    await page.getByRole('textbox', { name, exact: true }).fill(value)
  }
  await button(page, 'Register').tap()
}

test('card sets are found, looked at and copied; one that failed is tried again', async ({
  page,
}) => {
  await page.getByRole('tab', { name: 'My Data' }).tap()
  await signUp(page)
  await button(page, 'Import').tap()
  await page.getByRole('searchbox', { name: 'Keyword' }).fill('europ')
  await page.keyboard.press('Enter')
  await expect(heading(page, 'europ')).toBeVisible()

  await button(page, /^Capitals of Europe/).tap()
  await expect(page.getByText('France').first()).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: 'Back' }).tap()
  await page.getByRole('checkbox', { name: 'Capitals of Europe' }).check()
  await page.getByRole('checkbox', { name: 'Europe', exact: true }).check()

  let failures = 2
  await page.route('**/dataservice', (route, request) => {
    const isLost = request.postData()?.includes('getImportCardsetContent') && failures-- > 0
    return isLost ? route.abort() : route.continue()
  })
  await button(page, 'Import (2)').tap()
  await expect(page.getByText('Not imported', { exact: true })).toHaveCount(1)
  await button(page, 'Try Again').tap()
  const topics = page.getByRole('tabpanel', { name: 'My Data' }).locator('app-topic-item')
  await expect(topics).toHaveCount(2)
})
