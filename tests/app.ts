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

/** Waits until the browser has kept the whole app, and takes the network away. */
export async function goOffline(page: Page) {
  await page.evaluate(() => navigator.serviceWorker.ready)
  const hasFormulas = () =>
    page.evaluate(async () => (await caches.match('/mathjax/ui/safe.js')) !== undefined)
  await expect.poll(hasFormulas, { message: 'formulas are kept last', timeout: 20_000 }).toBe(true)
  await page.context().setOffline(true)
}

export async function answerRight(page: Page) {
  const question = page.locator('app-choice-question')
  const positions = await question.evaluate(element =>
    (
      element as unknown as { question: { choices: { right: boolean }[] } }
    ).question.choices.flatMap(({ right }, index) => (right ? [index] : [])),
  )
  for (const position of positions) await question.locator('.choices button').nth(position).tap()
}
