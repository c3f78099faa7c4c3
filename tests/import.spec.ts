/*
 * Checks the import of card sets into My Data, from the search by keyword to the topics that
 * appear on home. Both tests register an account first, then step in on requests to the data
 * service whose body names getImportCardsetContent: one drops some of them, the other holds them
 * until the test lets them go. Other requests pass untouched.
 */
import { expect } from '@playwright/test'
import { register } from './accounts'
import { button, heading, test } from './app'

test('card sets are found, looked at and copied; one that failed is tried again', async ({
  page,
}) => {
  await page.getByRole('tab', { name: 'My Data' }).tap()
  await register(page, 'ann-imports', 'Ann')
  await button(page, 'Import').tap()
  await page.getByRole('searchbox', { name: 'Keyword' }).fill('europ')
  await page.keyboard.press('Enter')
  await expect(heading(page, 'europ')).toBeVisible()

  await button(page, /^Capitals of Europe/).tap()
  await expect(page.getByText('France').first()).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: 'Back' }).tap()
  await expect(page.locator('[aria-current]'), 'the row is marked').toHaveText(/Capitals of Europe/)
  await page.getByRole('checkbox', { name: 'Capitals of Europe' }).check()
  // Must be exact, because "Europe" is also part of "Capitals of Europe" and would match both
  // boxes.
  await page.getByRole('checkbox', { name: 'Europe', exact: true }).check()

  let failures = 2
  await page.route('**/dataservice', (route, request) => {
    // The counter falls only for requests for content, since && stops before it otherwise. From 2,
    // the first two are lost (2 > 0, 1 > 0), and from the third on (0 > 0) they pass.
    const isLost = request.postData()?.includes('getImportCardsetContent') && failures-- > 0
    return isLost ? route.abort() : route.continue()
  })
  await button(page, 'Import (2)').tap()
  await expect(page.getByText('Not imported', { exact: true })).toHaveCount(1)
  await button(page, 'Try Again').tap()
  // Looks only in the panel of My Data, so that topics of other tabs don't count.
  const topics = page.getByRole('tabpanel', { name: 'My Data' }).locator('app-topic-item')
  await expect(topics).toHaveCount(2)
})

test('an import goes on when its screen is left, and home shows what arrives', async ({ page }) => {
  await page.getByRole('tab', { name: 'My Data' }).tap()
  await register(page, 'ann-leaves', 'Ann')
  await button(page, 'Import').tap()
  await page.getByRole('searchbox', { name: 'Keyword' }).fill('europ')
  await page.keyboard.press('Enter')
  await page.getByRole('checkbox', { name: 'Capitals of Europe' }).check()
  await page.getByRole('checkbox', { name: 'Europe', exact: true }).check()

  // Holds the functions that release the waiting requests, one for each request.
  const waiting: (() => void)[] = []
  await page.route('**/dataservice', async (route, request) => {
    if (request.postData()?.includes('getImportCardsetContent')) {
      await new Promise<void>(resolve => waiting.push(resolve))
    }
    return route.continue()
  })
  const arrive = async () => {
    // Waits until a request is really held, since pop() would find nothing before. The 1 also
    // states that the sets are asked for one after the other, not together.
    await expect.poll(() => waiting.length).toBe(1)
    waiting.pop()!()
  }
  await button(page, 'Import (2)').tap()
  // The screen is left only once the first request is under way, or the import might not have
  // begun.
  await expect.poll(() => waiting.length).toBe(1)
  await button(page, 'Back').tap()
  const topics = page.getByRole('tabpanel', { name: 'My Data' }).locator('app-topic-item')
  await expect(button(page, 'Import')).toBeVisible()
  await arrive()
  await expect(topics).toHaveCount(1)
  await button(page, 'Import').tap()
  // The screen is opened anew while the second set is still held, and must take up the progress of
  // the running import.
  await expect(page.getByRole('status').filter({ hasText: '2/2' })).toBeVisible()
  await button(page, 'Back').tap()
  await arrive()
  await expect(topics).toHaveCount(2)
})
