/*
 * Follows one learner through a whole course without a network: reading theory, a game, studying
 * cards, settings and a review some days later. Each open() in between starts the app anew, so
 * what is found after it must have been stored on the device. The steps build on each other, and
 * the later numbers are right only if the ten answers of the first game were kept.
 */
import { expect } from '@playwright/test'
import { openMenu } from './accounts'
import { answerAll, button, goOffline, heading, open, tapInTab, test, toast } from './app'

/**
 * In milliseconds, so that it can be added to Date.now(): 24 × 3,600,000 = 86,400,000 for one day.
 */
const days = 24 * 3_600_000

test('without a network a learner reads, practises and studies, and finds all of it again', async ({
  page,
}) => {
  test.slow()
  await goOffline(page)
  // Called before the app opens and awaited after it, so that a message which soon goes away isn't
  // missed.
  const warning = toast(page, 'You are in off-line mode')
  await open(page)
  await warning
  const tabs = page.getByRole('tab')
  await expect(tabs).toHaveText(['Practice', 'Cards', 'English', 'Vocabulary', 'My Data'])

  // A locator looks for its element at each use, so this one still serves after the app is opened
  // again.
  const seeAll = page
    .locator('app-topic-item')
    .filter({ hasText: 'The solar system' })
    .getByRole('button', { name: 'See all' })
  await tapInTab(button(page, /^Physics/))
  await expect(heading(page, 'Physics')).toBeVisible()
  await seeAll.tap()
  await expect(heading(page, 'The solar system')).toBeVisible()
  await expect(heading(page, 'All questions')).toBeVisible()
  await expect(page.locator('app-question-row').first()).toBeVisible()
  await expect(button(page, '1 correct: 0 questions')).toBeVisible()

  await button(page, 'Theory').tap()
  await expect(page.getByRole('article')).toContainText('planets')
  await button(page, 'Start').tap()
  await answerAll(page, 10)
  await expect(heading(page, '10 of 10 right')).toBeVisible()
  await expect(page.getByText('+30')).toBeVisible()
  // The same row said 0 before the game, so all ten right answers have moved up.
  await expect(button(page, '1 correct: 10 questions')).toBeVisible()

  await open(page)
  const home = page.getByRole('tabpanel', { name: 'Practice' })
  await expect(home).toContainText('You practiced 10 questions')
  await expect(home, 'goes on with what was chosen').toContainText(/Continue\s+The solar system/)
  await tapInTab(button(page, /^Physics/))
  await seeAll.tap()
  await expect(button(page, '1 correct: 10 questions')).toBeVisible()
  await button(page, 'Study').tap()
  await button(page, 'Flip').tap()
  // The counter goes on to the second card only after the first is turned and judged.
  await button(page, 'Got it').tap()
  await expect(page.getByText('2/10', { exact: true })).toBeVisible()

  await open(page)
  await openMenu(page, 'Settings')
  const sound = page.getByRole('switch', { name: /^Sound effects/ })
  // Changed here and looked at again in the last line, after two more starts.
  await sound.uncheck()

  // Only the date of the page is moved, by three days, which makes the ten questions due.
  await page.clock.setFixedTime(Date.now() + 3 * days)
  await open(page)
  await expect(button(page, /10 questions need your review today/).first()).toBeVisible()
  await button(page, /^Review calendar/).tap()
  await button(page, 'Calendar settings').tap()
  // entries() gives the position with each value, so the first box must hold 1, the second 3, and
  // so on. Values of fields are compared as strings.
  for (const [box, interval] of ['1', '3', '10', '50', '100'].entries()) {
    await expect(page.getByRole('spinbutton').nth(box)).toHaveValue(interval)
  }
  await button(page, 'Back').tap()
  await button(page, 'Start now').tap()
  await expect(page.getByText('1/10', { exact: true })).toBeVisible()

  await open(page)
  await openMenu(page, 'Settings')
  await expect(sound).not.toBeChecked()
})
