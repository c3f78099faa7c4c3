import { type Browser, expect, type Page } from '@playwright/test'
import { button, open } from './app'

export async function openMenu(page: Page, entry: string) {
  // The app ignores a quick second tap where "Back" was.
  await page.waitForTimeout(300)
  await button(page, 'Menu').tap()
  await button(page, entry).tap()
}

/** Registers an account in the app's login panel. */
export async function register(page: Page, account: string, name = account) {
  await button(page, 'Register').tap()
  const form = {
    Account: account,
    'Display name': name,
    Email: `${account}@example.org`,
    Password: 'secret1',
    'Confirm password': 'secret1',
  }
  for (const [label, value] of Object.entries(form)) {
    await page.getByRole('textbox', { name: label, exact: true }).fill(value)
  }
  await button(page, 'Register').tap()
  await expect(page.getByText(`Hello ${name}`)).toBeVisible()
  await expect(page.locator('app-login')).toHaveCount(0)
}

export async function signUp(page: Page, account: string, name?: string) {
  await openMenu(page, 'Login')
  await register(page, account, name)
}

/** Opens the app for a new learner in a separate browser context. */
export async function newLearner(browser: Browser, account: string, name?: string, at?: string) {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
  })
  const page = await context.newPage()
  await open(page, at)
  await signUp(page, account, name)
  return page
}
