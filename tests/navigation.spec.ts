/*
 * Checks how the app's places, dialogs and panels lie on top of each other, and what going back or
 * a second tap does to them. The tests start at the home screen, bring the app into a state by
 * calling its modules inside the page, and then act through buttons or the browser's history.
 */
import { expect, test } from '@playwright/test'
import { heading, waitOutDoubleTap } from './app'

// Runs the page from source, so that the test can access the app's own modules.
test.beforeEach(async ({ page }) => {
  // The cover has to be gone before a test begins, as it could still take the clicks.
  await page.goto('/')
  await expect(page.locator('#cover')).toHaveCount(0)
})

test('back follows the way that the learner came', async ({ page }) => {
  // The import runs in the browser, where "../src" seen from "/" comes down to "/src". The same
  // path also leads from this folder to the module, so its types are known here.
  await page.evaluate(async () => {
    const { currentPlace, goTo } = await import('../src/core/places.ts')
    // The calendar was never opened, it is only named as the previous place. The button and the
    // browser's own back must both follow this chain: friends, calendar, start.
    goTo({ name: 'friends', previous: { name: 'calendar', previous: currentPlace() } })
  })
  await expect(heading(page, 'Friend activities')).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(heading(page, 'Review calendar')).toBeVisible()
  await page.goBack()
  await expect(heading(page, 'VEK')).toBeVisible()
})

test('the second tap of a double tap does not reach what the first one opened', async ({
  page,
}) => {
  await page.evaluate(async () => {
    const { goTo } = await import('../src/core/places.ts')
    goTo({ name: 'calendar' })
  })
  await expect(heading(page, 'Review calendar')).toBeVisible()
  // Both clicks hit the same spot, where the menu button appears after the first. If the second
  // got through, the menu would open.
  await page.getByRole('button', { name: 'Back' }).dblclick()
  await expect(page.getByRole('button', { name: 'Menu' })).toBeVisible()
  await expect(page.getByRole('dialog', { name: 'Menu' })).toHaveCount(0)

  // The notices return to the spot where the search is closed.
  await page.getByRole('button', { name: 'Search' }).tap()
  // Without this pause, the next click could itself be taken for the second tap after "Search".
  await waitOutDoubleTap(page)
  await page.getByRole('button', { name: 'Close' }).dblclick()
  await expect(page.getByRole('button', { name: 'Search' })).toBeVisible()
  // Gives a dialog that the second click opened by mistake the time to appear, before the test
  // looks for none.
  await waitOutDoubleTap(page)
  await expect(page.getByRole('dialog')).toHaveCount(0)

  // The learner's profile opens from the same spot.
  await page.getByRole('button', { name: 'Menu' }).dblclick()
  await expect(page.getByRole('dialog', { name: 'Menu' })).toBeVisible()
})

test('back closes the dialog on top, then the one below, and leaves the screen alone', async ({
  page,
}) => {
  await page.evaluate(async () => {
    const { goTo } = await import('../src/core/places.ts')
    const { ui } = await import('../src/core/ui.ts')
    goTo({ name: 'calendar' })
    // These promises wait for an answer to the question, so awaiting them would keep the
    // evaluation from returning.
    void ui.ask({ text: 'First question', buttons: ['Yes'] })
    void ui.ask({ text: 'Second question', buttons: ['Yes'] })
  })
  const first = page.getByText('First question')
  const second = page.getByText('Second question')
  await expect(second).toBeVisible()
  await page.goBack()
  await expect(second).toBeHidden()
  await expect(first).toBeVisible()
  await page.goBack()
  await expect(first).toBeHidden()
  await expect(heading(page, 'Review calendar')).toBeVisible()
})

test('a panel that was covered comes to the top when it is asked for again', async ({ page }) => {
  await page.evaluate(async () => {
    const { panels } = await import('../src/core/panels.ts')
    void panels.login({})
  })
  await expect(heading(page, 'Login')).toBeVisible()
  await page.evaluate(async () => {
    const { panels } = await import('../src/core/panels.ts')
    // The discussion now covers the login panel. Sending as a guest asks for the login again, and
    // the click on "Register" succeeds only if that panel is no longer covered.
    panels.discussion('1', 1)
  })
  await page.getByRole('textbox', { name: 'Write a comment' }).fill('Hello')
  await page.getByRole('button', { name: 'Send' }).click()
  await page.getByRole('button', { name: 'Register' }).click()
  await expect(heading(page, 'Register')).toBeVisible()
})

test('a folder opens again where the learner left it', async ({ page }) => {
  // The low window makes the list longer than its space. Otherwise it could not scroll, and the
  // position would stay at 0.
  await page.setViewportSize({ width: 390, height: 400 })
  const folder = page.getByRole('button', { name: /^Biology/ }).first()
  const list = page.locator('app-folder main')
  await folder.click()
  await expect(heading(page, 'Biology')).toBeVisible()
  await list.evaluate(element => element.scrollTo(0, 60))
  await page.getByRole('button', { name: 'Back' }).click()
  await folder.click()
  await expect.poll(() => list.evaluate(element => element.scrollTop)).toBe(60)
})
