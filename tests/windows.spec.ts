/*
 * Tests the app in two pages of one browser context, which share their storage as tabs do. Since
 * the driver keeps both pages visible, `setVisible` imitates a change of tabs, and `switchTo` and
 * `openTab` build on it to hide one page before the other goes on. The test with windows side by
 * side leaves this out, as both are visible there.
 */
import { expect, type Page } from '@playwright/test'
import { logOut, openMenu, signUp } from './accounts'
import { answerRight, beginSingles, button, leaveGame, open, test } from './app'

/** What the browser does when another tab comes to the front. The test driver shows all pages at the same time. */
const setVisible = (page: Page, isVisible: boolean) =>
  page.evaluate(isVisible => {
    // The property on the document itself hides the browser's own. It has to be configurable, or
    // the second call for the same page would throw.
    Object.defineProperty(document, 'hidden', { configurable: true, value: !isVisible })
    document.dispatchEvent(new Event('visibilitychange'))
  }, isVisible)

async function switchTo(page: Page, from: Page) {
  // The page that is left hears of it first, so the two don't count as visible at the same time.
  await setVisible(from, false)
  await setVisible(page, true)
}

/** Follows a link that opens a new tab. */
async function openTab(from: Page) {
  const page = await from.context().newPage()
  // The old page is hidden before the app starts in the new one. The new page needs no such call,
  // since it is visible from the start.
  await setVisible(from, false)
  await open(page)
  return page
}

const openStatistics = (page: Page) => openMenu(page, 'Statistics')

test('a game goes on after the learner has played in another tab, and each answer counts once @oldest', async ({
  page,
}) => {
  await beginSingles(page)
  await answerRight(page)

  // The answer just given belongs to a game that is still open, so the statistics show 0 times.
  const other = await openTab(page)
  await openStatistics(other)
  await expect(other.getByText('Correct: 0% (0 times)', { exact: true })).toBeVisible()
  await button(other, 'Back').tap()
  await beginSingles(other)
  await answerRight(other)
  await switchTo(page, other)
  await button(page, 'Continue').tap()
  await answerRight(page)
  await switchTo(other, page)
  await leaveGame(other)
  await button(other, 'Home').tap()
  await openStatistics(other)
  // Just the game left in this tab counts so far. The two answers in the other tab's open game are
  // still missing.
  await expect(other.getByText('Correct: 100% (1 time)', { exact: true })).toBeVisible()

  await switchTo(page, other)
  await leaveGame(page)
  await switchTo(other, page)
  // One answer from this tab and two from the other make 3. The statistics were left open, so they
  // have to update by themselves.
  await expect(other.getByText('Correct: 100% (3 times)', { exact: true })).toBeVisible()
})

test('of two windows side by side, the one that was tapped last works', async ({ page }) => {
  const other = await page.context().newPage()
  await open(other)
  const message = (of: Page) => of.getByText('You are using the app in another window.')
  await expect(message(page)).toBeVisible()
  await expect(message(other)).toBeHidden()
  await button(page, 'Use here').tap()
  await expect(message(other)).toBeVisible()
  await openStatistics(page)
  await expect(page.getByText('Correct: 0% (0 times)', { exact: true })).toBeVisible()
  // Closing the window in use hands the app back to the other one, without a tap on its button.
  await page.close()
  await expect(message(other)).toBeHidden()
  await openStatistics(other)
})

test('whoever logs in or out in one tab does so in all, and keeps what was typed', async ({
  page,
}) => {
  await openMenu(page, 'Feedback')
  const text = page.getByRole('textbox').last()
  await text.fill('Half a thought')
  const other = await openTab(page)
  // The time in the name keeps repeated runs from signing up the same account twice.
  await signUp(other, `two-tabs-${Date.now()}`, 'Two Tabs')
  await switchTo(page, other)
  await expect(text).toHaveValue('Half a thought')
  await page.goBack()
  await button(page, 'Menu').tap()
  await expect(page.getByText('Two Tabs')).toBeVisible()
  await page.goBack()
  await logOut(page)
  await switchTo(other, page)
  // The app begins anew there, which may close what was opened just before.
  await expect(async () => {
    // The tap is part of what is repeated, since a restart can undo it. The short timeout lets a
    // failed try end soon enough for another.
    await other.getByRole('tab', { name: 'My Data' }).tap()
    await expect(button(other, 'Register')).toBeVisible({ timeout: 3000 })
  }).toPass()
})

for (const place of ['Discussion', 'Feedback']) {
  test(`what is begun in one tab goes on in the other, as in ${place}`, async ({ page }) => {
    const text = (of: Page) => of.getByRole('textbox').last()
    await openMenu(page, place)
    // Waiting for the empty field shows that nothing is left from before, so the text found at the
    // end must come from the other tab.
    await expect(text(page)).toHaveValue('')
    await button(page, 'Back').last().tap()
    const other = await openTab(page)
    await openMenu(other, place)
    await expect(text(other)).toHaveValue('')
    await switchTo(page, other)
    await openMenu(page, place)
    // The other tab is hidden while this is typed, and has to take over the text when it is shown
    // again.
    await text(page).fill('Half a thought')
    // The field was left open there.
    await switchTo(other, page)
    await expect(text(other)).toHaveValue('Half a thought')
  })
}
