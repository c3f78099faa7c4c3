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

export const heading = (page: Page, name: string) =>
  page.getByRole('heading', { name, exact: true })

/** Taps every right choice of the question on the screen. */
export async function answerRight(page: Page) {
  for (const choice of await choicesThatAre(page, true)) await choice.tap()
}

export async function answerWrong(page: Page) {
  const [choice] = await choicesThatAre(page, false)
  await choice!.tap()
}

async function choicesThatAre(page: Page, right: boolean) {
  const question = page.locator('app-choice-question')
  const marks = await question.evaluate(element =>
    (element as unknown as { question: { choices: { right: boolean }[] } }).question.choices.map(
      choice => choice.right,
    ),
  )
  const choices = marks.map((_, position) => question.locator('.choices button').nth(position))
  return choices.filter((_, position) => marks[position] === right)
}

/** Ends the running game; what was answered is saved. */
export async function leaveGame(page: Page) {
  await button(page, 'Back').tap()
  await button(page, 'Ok').tap()
  await expect(heading(page, 'Practice result')).toBeVisible()
}
