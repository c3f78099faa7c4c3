import { test as base, expect, type Page } from '@playwright/test'
import { startServer } from '../server/server'

let address = ''

/** The built app together with its service, as people use it. Each test begins on its first screen. */
export const test = base.extend<object, { service: undefined }>({
  service: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that stand here.
    async ({}, use) => {
      const server = await startServer({
        port: 0,
        file: ':memory:',
        appFolder: process.env.APP_FOLDER,
      })
      address = server.address
      await use(undefined)
      await server.close()
    },
    { scope: 'worker', auto: true },
  ],
  async page({ page }, use) {
    await open(page)
    await use(page)
  },
})

/** Starts the app, or starts it again with all that it has stored. */
export async function open(page: Page) {
  await page.goto(address)
  await expect(page.locator('#cover')).toHaveCount(0, { timeout: 20_000 })
}

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' })
