import { type Browser, expect, type Page } from '@playwright/test'
import { Device } from '../server/testing/device'
import { UserInfo } from '../shared/records'
import { passwordValue } from '../shared/wire/password'
import { button, open, serviceAddress, toast, waitOutDoubleTap } from './app'

export async function openMenu(page: Page, entry: string | RegExp) {
  // The button is where "Back" was.
  await waitOutDoubleTap(page)
  await button(page, 'Menu').tap()
  await button(page, entry).tap()
}

/** Registers an account in the app's login panel. */
export async function register(page: Page, account: string, name = account) {
  await button(page, 'Register').tap()
  const form = {
    Account: account,
    'Display name': name,
    'Email (required)': `${account}@example.org`,
    Password: 'secret1',
    'Confirm password': 'secret1',
  }
  for (const [label, value] of Object.entries(form)) {
    await page.getByRole('textbox', { name: label, exact: true }).fill(value)
  }
  // The button may be where the first one was.
  await waitOutDoubleTap(page)
  const greeting = toast(page, `Hello ${name}`)
  await button(page, 'Register').tap()
  // If the account is taken, since another test has the same one, the panel stays and no greeting comes.
  await expect(page.locator('app-login')).toHaveCount(0)
  await greeting
}

export async function signUp(page: Page, account: string, name?: string) {
  await openMenu(page, 'Login')
  await register(page, account, name)
}

export async function logOut(page: Page) {
  const farewell = toast(page, 'You have successfully been logged out!')
  await openMenu(page, 'Logout')
  await farewell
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

/** Signs in with the login panel, which is open. */
export async function signIn(page: Page, account: string, password = 'secret1') {
  await page.getByRole('textbox', { name: 'Account' }).fill(account)
  await page.getByRole('textbox', { name: 'Password' }).fill(password)
  const greeting = toast(page, 'Hello ')
  await button(page, 'Login').last().tap()
  await greeting
  await expect(page.locator('app-login')).toHaveCount(0)
}

/** Another device of a learner with a new account, which the tests use without a screen. */
export async function newDevice(account: string) {
  const device = new Device(serviceAddress())
  const known = { account, name: account }
  await device.signUp(account, { ...known, password: passwordValue(account, 'secret1') })
  return Object.assign(device, {
    /** Ends the sessions on all other devices. */
    changePassword: (password: string) =>
      device.call('updateUserInfor', {
        user: UserInfo.create({
          ...known,
          id: device.userId,
          password: passwordValue(account, password),
        }),
        fromEditor: true,
      }),
  })
}
