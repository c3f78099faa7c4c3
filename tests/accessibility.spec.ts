/*
 * Leads a browser through the app's screens and checks each on the way, once for accessibility and
 * once for words that don't fit a small phone with large text. A third test measures the weekdays
 * of the calendar. Where a heading or button is awaited first, the check can't hit the screen
 * before it.
 */
import { expect } from '@playwright/test'
import { openMenu, register } from './accounts'
import { answerWrong, button, heading, open, tapInTab, test } from './app'
import { check, expectNone, misfits, setTextSize } from './axe'

test('screens can be used with keys and screen readers', async ({ page }) => {
  test.slow()
  // Without its scripts the app can't start, which leaves the start screen to be checked. `open`
  // would wait for the app's start, so the page is only reloaded until the route is removed.
  await page.route('**/assets/*.js', route => route.abort())
  await page.reload()
  await check(page, 'start')
  await page.unroute('**/assets/*.js')
  await open(page)
  await check(page, 'home')
  await button(page, 'Search').tap()
  await page.getByRole('searchbox').fill('asia')
  await check(page, 'search')
  await button(page, 'Close').tap()

  await tapInTab(button(page, /^Physics/))
  await expect(heading(page, 'Physics')).toBeVisible()
  await check(page, 'folder')
  await button(page, /^See all/)
    .first()
    .tap()
  await expect(button(page, 'Start')).toBeVisible()
  await check(page, 'topic')
  await button(page, 'Theory').tap()
  await expect(page.getByRole('article')).toBeVisible()
  await check(page, 'theory')
  await button(page, 'Back').tap()

  // The answers of this question are formulas.
  const asked = page.locator('app-question-row', { hasText: 'the force F on a mass m' })
  await asked.getByRole('button', { name: 'Show more' }).tap()
  await button(page, 'Bookmark').tap()
  await button(page, 'Bookmarks: 1 question').tap()
  await button(page, 'Settings').tap()
  // As True/False, the question would have only those two buttons, and not the formulas that are
  // looked up below.
  await page.getByRole('checkbox', { name: 'True/False' }).uncheck()
  await button(page, 'Close').tap()
  await button(page, 'Start').tap()
  const answer = page.locator('app-question').getByRole('button', { name: 'F = m over a' })
  await expect(answer).toBeEnabled()
  await check(page, 'question')
  await answerWrong(page)
  // The disabled button shows that the answer was taken, so the next check sees the feedback.
  await expect(answer).toBeDisabled()
  const told = page.getByRole('status').filter({ hasText: 'Answer:' })
  await expect(told.getByRole('math', { name: 'F = m times a' })).toBeAttached()
  await check(page, 'explanation')

  // Buttons say to which formula they belong.
  await open(page)
  await tapInTab(button(page, /^Mathematics/))
  await tapInTab(button(page, /^Numbers/))
  await tapInTab(button(page, 'See all: Adding fractions'))
  for (const name of ['Discussion', 'Show more']) {
    await expect(button(page, `${name}, Work out 1 over 2 + 1 over 4.`)).toBeVisible()
  }

  await open(page)
  await button(page, /^Review calendar/).tap()
  await expect(heading(page, 'Review calendar')).toBeVisible()
  await check(page, 'calendar')
  await button(page, 'Back').tap()
  // Each round ends with "Back", because the next `openMenu` needs the "Menu" button again.
  for (const entry of ['Classes', 'Statistics', 'Settings', 'About']) {
    await openMenu(page, entry)
    await expect(heading(page, entry).first()).toBeVisible()
    await check(page, entry)
    await button(page, 'Back').last().tap()
  }

  await page.getByRole('tab', { name: 'My Data' }).tap()
  await expect(heading(page, 'Login')).toBeVisible()
  await check(page, 'login')
  // The service lives as long as the worker, so no other test may register this account.
  await register(page, 'axe-ann', 'Ann')
  await check(page, 'own topics')
  for (const entry of ['Discussion', 'Friend activities', 'Chat']) {
    await openMenu(page, entry)
    await expect(heading(page, entry).first()).toBeVisible()
    await check(page, entry)
    await button(page, 'Back').last().tap()
  }
})

test('with large text on a small phone, words stay whole and the feedback is short', async ({
  page,
}) => {
  // Hides the imported `check` within this test: here only the layout is examined.
  const check = (screen: string) => expectNone(() => misfits(page), screen)
  // The first check uses the usual text size, so that a failure there points to the narrow screen
  // and not to the large text.
  await page.setViewportSize({ width: 320, height: 568 })
  await check('home with the usual text size')
  await setTextSize(page, 32)
  await open(page)
  await check('home')
  await tapInTab(button(page, /^Physics/))
  await expect(heading(page, 'Physics')).toBeVisible()
  await check('folder')
  await button(page, /^See all/)
    .first()
    .tap()
  await expect(button(page, 'Start')).toBeVisible()
  await check('topic')

  await open(page)
  await button(page, /^Start now/)
    .first()
    .tap()
  await expect(page.locator('app-question')).toBeVisible()
  await check('question')
  await answerWrong(page)
  await expect(button(page, 'Continue')).toBeInViewport({ ratio: 1 })
  const feedback = await page.locator('app-answer-panel').boundingBox()
  // A third of the 568px high screen is about 189px.
  expect(feedback!.height, 'most of the screen is left to the answers').toBeLessThan(568 / 3)
  await check('feedback')

  await open(page)
  await button(page, /^Review calendar/).tap()
  await expect(heading(page, 'Review calendar')).toBeVisible()
  await check('calendar')
  await button(page, 'Back').tap()
  for (const entry of ['Classes', 'Statistics', 'Settings']) {
    await openMenu(page, entry)
    await expect(heading(page, entry).first()).toBeVisible()
    await check(entry)
    await button(page, 'Back').last().tap()
  }
})

// The minimum font size is a launch argument of Chromium, so this test needs its own browser. It
// doesn't ask for the `page` fixture and has to open the app itself.
test('with a minimum font size, the days of the week do not overlap', async ({
  launchOptions,
  playwright,
}) => {
  const args = [...(launchOptions.args ?? []), '--blink-settings=minimumFontSize=24']
  const browser = await playwright.chromium.launch({ ...launchOptions, args })
  const page = await browser.newPage({ hasTouch: true, viewport: { width: 320, height: 568 } })
  await open(page)
  await button(page, /^Review calendar/).tap()
  const days = page.locator('app-calendar .week [aria-hidden]')
  // Waits for all seven days, since `evaluateAll` takes whatever is there at that moment.
  await expect(days).toHaveCount(7)
  const edges = await days.evaluateAll(all =>
    all.map(day => day.getBoundingClientRect()).flatMap(({ left, right }) => [left, right]),
  )
  // Left and right edges in reading order are already sorted if no day reaches into the next.
  // Edges of 0, 40, 40, 80 pass, while 0, 45, 40, 85 would be reordered and fail.
  expect(edges).toEqual(edges.toSorted((a, b) => a - b))
  await browser.close()
})
