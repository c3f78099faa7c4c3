/*
 * Plays through what a learner does with questions over time: practising a bucket, repeating wrong
 * answers, reviewing by calendar, reading statistics, changing settings, using an account and
 * sharing. The steps of a test build on each other, since an answer or bookmark made early is
 * counted later, so their order matters. Results are read from the page, from the clipboard, or
 * from a share function that is replaced in the browser. A toast is awaited through a promise made
 * before the tap that causes it, so that a short message can't be missed.
 */
import { expect, type Page } from '@playwright/test'
import { logOut, openMenu } from './accounts'
import {
  answerRight,
  answerWrong,
  beginSingles,
  button,
  leaveGame,
  open,
  serviceAddress,
  tapInFeedback,
  tapInTab,
  tapToReload,
  test,
  toast,
} from './app'

/**
 * Ends in the question list of the first topic on the Cards tab, and returns only when a row is
 * visible, so callers can use the rows at once.
 */
async function openTopic(page: Page) {
  await page.getByRole('tab', { name: 'Cards' }).tap()
  const cards = page.getByRole('tabpanel', { name: 'Cards' })
  // A ratio of 1 waits until the whole panel is in view, so the next tap doesn't go to a panel
  // that is only partly there.
  await expect(cards).toBeInViewport({ ratio: 1 })
  await tapInTab(cards.getByRole('button', { name: 'See all' }).first())
  await expect(page.locator('app-question-row').first()).toBeVisible()
}

test('a bucket of a topic is practised, and its questions move on', async ({ page }) => {
  await openTopic(page)
  const rows = page.locator('app-question-row')
  await rows.first().getByRole('button', { name: 'Show more' }).tap()
  await expect(page.getByRole('dialog', { name: 'Question', exact: true })).toBeVisible()
  await button(page, 'Bookmark').tap()
  // The count is part of the button's name, so this tap also checks that the bookmark was counted.
  // It narrows the list to that one question, and the game that starts from it shows 1/1.
  await button(page, 'Bookmarks: 1 question').tap()
  await expect(rows).toHaveCount(1)

  await button(page, 'Start').tap()
  await expect(page.getByText('1/1')).toBeVisible()
  await answerRight(page)
  await leaveGame(page)
  await button(page, 'Back').tap()

  // The same bucket is selected as before, but the card has moved to the next one.
  await expect(rows).toHaveCount(1)
  await expect(button(page, '1 correct: 1 question')).toBeVisible()
  await rows.first().getByRole('button', { name: 'Show more' }).tap()
  // The bookmark bucket is still selected, so removing its only bookmark must empty the list
  // without a reload.
  await button(page, 'Un-bookmark').tap()
  await expect(rows).toHaveCount(0)
  await button(page, 'All questions').tap()
  // The text is noted before the question is ignored, because afterwards another question must
  // have taken the first row.
  const first = await rows.first().innerText()
  await rows.first().getByRole('button', { name: 'Show more' }).tap()
  await button(page, 'Ignore').tap()
  await button(page, 'Ok').tap()
  await expect(rows.first()).not.toHaveText(first)
})

test('after many wrong answers, the result offers to repeat them', async ({ page }) => {
  await beginSingles(page)
  for (let question = 1; question <= 10; question++) {
    await expect(page.getByText(`${question}/10`)).toBeVisible()
    await answerWrong(page)
    // After the tenth answer there is no next question to wait for, and leaveGame takes over from
    // the feedback.
    if (question < 10) await button(page, 'Continue').tap()
  }
  await leaveGame(page)
  // All ten answers were wrong, so the offer names 10 and the repetition begins at 1/10 again.
  await button(page, 'You have 10 wrong answers, Try again now').tap()
  await expect(page.getByText('1/10')).toBeVisible()
})

test('a question comes up for review when its days are over', async ({ page }) => {
  await button(page, /^Review calendar/).tap()
  await button(page, 'Next month').tap()
  await button(page, 'Calendar settings').tap()
  const days = page.getByRole('spinbutton')
  // The second interval is refused at 1 and accepted at 2, as the days have to increase from field
  // to field.
  await days.nth(1).fill('1')
  const refusal = toast(page, 'should be in increasing order')
  await button(page, 'Save').tap()
  await refusal
  await days.nth(1).fill('2')
  await button(page, 'Save').tap()
  // Save disappears once the settings are accepted, and only then is Back meant for the calendar.
  await expect(button(page, 'Save')).toBeHidden()
  await button(page, 'Back').tap()
  await expect(button(page, 'Today'), 'the month is still the next one').toBeVisible()

  await open(page)
  await beginSingles(page)
  await answerRight(page)
  await leaveGame(page)

  // Adds 2 * 24 * 3,600,000 = 172,800,000 ms, which is two days, to the time of the test process.
  // The page's date then stands still while its timers go on, and opening the app again makes it
  // start on the later day.
  await page.clock.setFixedTime(Date.now() + 2 * 24 * 3_600_000)
  await open(page)
  await button(page, /^Review calendar/).tap()
  await expect(
    page.locator('app-review-calendar').getByText('1 question needs your review today'),
  ).toBeVisible()
  await button(page, 'Start now').tap()
  await expect(page.getByText('1/1')).toBeVisible()
  await answerRight(page)
  await leaveGame(page)
  await button(page, 'Back').tap()
  await expect(
    page.locator('app-review-calendar').getByText('You practiced 1 question'),
  ).toBeVisible()
  // The only question that was due has been answered, so there is nothing left to start.
  await expect(button(page, 'Start now')).toBeHidden()
})

test('statistics count the answers, and lead to a practice of the wrong ones', async ({ page }) => {
  const openStatistics = async () => {
    await openMenu(page, 'Statistics')
  }
  await openStatistics()
  // Without a single answer there is nothing to practise, so the button gives a message instead of
  // a game.
  const refusal = toast(page, 'No data')
  await button(page, /^Incorrect answers/).tap()
  await refusal
  await button(page, 'Back').tap()

  await beginSingles(page)
  await answerRight(page)
  await button(page, 'Continue').tap()
  await answerWrong(page)
  // Ignoring the question that was just answered wrongly takes it out of the wrong ones, which is
  // why these count 0 below.
  await tapInFeedback(page, 'Ignore')
  await button(page, 'Ok').tap()
  await expect(button(page, 'Ignore')).toBeHidden()
  await expect(button(page, 'Ok')).toBeHidden()
  await leaveGame(page)
  await button(page, 'Home').tap()

  await openStatistics()
  // One right and one wrong answer make 50%, so the answer to an ignored question still counts
  // here.
  await expect(page.getByText('Correct: 50% (1 time)', { exact: true })).toBeVisible()
  await expect(button(page, /^Incorrect answers 0 questions/)).toBeVisible()
  await button(page, /^Ignored questions/).tap()
  await button(page, /^Show more/).tap()
  // Once it may be asked again, the question returns to the wrong ones, whose count goes from 0 to
  // 1.
  await button(page, 'Ask it again').tap()
  await expect(page.getByText('Questions that you ignore appear here')).toBeVisible()
  await button(page, 'Back').last().tap()
  await button(page, /^Incorrect answers 1 question/).tap()
  await expect(page.getByText('1/1')).toBeVisible()
  // Leaves by the browser's history instead of a button of the app. The game is unfinished, so it
  // asks first, and Ok leads back to the statistics.
  await page.goBack()
  await button(page, 'Ok').tap()
  await expect(button(page, /^Incorrect answers/)).toBeVisible()
})

test('settings hold after a restart, the language for the whole app', async ({ page }) => {
  const openSettings = async (name: string) => {
    await openMenu(page, name)
  }
  // Found by role and position, not by name, so the same locator still works when the labels have
  // become French.
  const sounds = page.getByRole('switch').first()
  await openSettings('Settings')
  await expect(page.getByText('Only the phone app can remind you.')).toBeVisible()
  await sounds.uncheck()
  await button(page, /Native language/).tap()
  await page.getByRole('radio', { name: 'Français' }).tap()
  await button(page, 'Save').tap()
  await tapToReload(page, page.locator('app-alert').getByRole('button'))
  await openSettings('Réglages')
  await expect(sounds).not.toBeChecked()
})

test('a guest makes an account, leaves it and comes back to it', async ({ page }) => {
  // The match must be exact, because "Password" is also contained in "Confirm password".
  const fill = (label: string, value: string) => page.getByLabel(label, { exact: true }).fill(value)
  const openLogin = async () => {
    await openMenu(page, 'Login')
  }
  await openTopic(page)
  await page.locator('app-question-row').first().getByRole('button', { name: 'Show more' }).tap()
  await button(page, 'Bookmark').tap()
  await button(page, 'Back').tap()

  await openLogin()
  await button(page, 'Register').tap()
  await fill('Account', 'minh-anh')
  await fill('Display name', 'Minh Anh')
  await fill('Password', 'secret1')
  await fill('Confirm password', 'secret1')
  // The first attempt lacks only the email address. The form must keep the other fields, since
  // just this one is filled in before the second attempt.
  await button(page, 'Register').tap()
  await expect(page.getByText('Please enter your email address')).toBeVisible()
  await expect(page.getByLabel('Email (required)')).toBeFocused()
  await fill('Email (required)', 'minh@example.org')
  let greeting = toast(page, 'Hello Minh Anh')
  await button(page, 'Register').tap()
  await greeting

  await logOut(page)
  await openLogin()
  // The account was registered as "minh-anh", so this login also checks that upper and lower case
  // make no difference.
  await fill('Account', 'Minh-Anh')
  await fill('Password', 'secret2')
  await button(page, 'Login').tap()
  const password = page.getByLabel('Password', { exact: true })
  await expect(password).toHaveAccessibleDescription('Wrong password')
  await expect(password).toBeFocused()
  await fill('Password', 'secret1')
  greeting = toast(page, 'Hello Minh Anh')
  await button(page, 'Login').tap()
  await greeting
  await expect(page.locator('app-login')).toHaveCount(0)
  await openTopic(page)
  // The bookmark was made as a guest, so registering, logging out and logging in must not have
  // lost it.
  await expect(button(page, 'Bookmarks: 1 question')).toBeVisible()
})

test('pairs are shared, and played again with their tiles face down', async ({ page }) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await openTopic(page)
  // The ids are read from the card property of the row elements. Three questions give three pairs,
  // hence six tiles, and "Tile 6" is the last one.
  const ids = await page
    .locator('app-question-row')
    .evaluateAll(all =>
      all.slice(0, 3).map(row => (row as unknown as { card: { id: string } }).card.id),
    )
  // Ids 12, 7 and 30 with game type 6 would give "?question12-7-30database2gametype6".
  const link = (gameType: number) =>
    `${serviceAddress()}/?question${ids.join('-')}database2gametype${gameType}`

  await open(page, link(6))
  await expect(page.getByText('8 tries left')).toBeVisible()
  await expect(page, 'a reload opens no question').toHaveURL(`${serviceAddress()}/`)
  await answerRight(page)
  await button(page, 'Memory game').tap()
  await expect(page.getByText('11 tries left')).toBeVisible()
  await expect(button(page, 'Tile 6')).toBeEnabled()

  await open(page, link(16))
  await expect(button(page, 'Tile 6')).toBeEnabled()
  const tile = await button(page, 'Tile 6').boundingBox()
  expect(tile!.height, 'the tiles are as large as in a game').toBeGreaterThan(120)
  await answerRight(page)
  await tapInFeedback(page, 'Share')
  // The clipboard is written some time after the tap, so it is polled. Only the end of the link is
  // fixed, with three ids and the same game type as it was opened with.
  await expect
    .poll(() => page.evaluate(() => navigator.clipboard.readText()))
    .toMatch(/\d+-\d+-\d+database2gametype16$/)
})

test('a question is shared with its picture', async ({ page }) => {
  // The replacements live in the loaded page, so the app must not be loaded again before the
  // question is shared.
  await page.evaluate(() => {
    const shared: Promise<object[]> = new Promise(done => {
      navigator.canShare = () => true
      navigator.share = async ({ files = [], url }: ShareData) => {
        const [picture] = files
        // Decoding the picture proves that the file is a real image, and gives its size.
        const { width, height } = await createImageBitmap(picture!)
        done([{ type: picture!.type, isWide: width > 600, isHigh: height > 400 }, { url }])
      }
    })
    Object.assign(window, { shared })
  })
  await button(page, /^Start now/)
    .first()
    .tap()
  await answerRight(page)
  await tapInFeedback(page, 'Share')
  // evaluate waits for the promise on window to resolve, which happens when the app calls share.
  const shared = await page.evaluate(() => (window as unknown as { shared: object[] }).shared)
  expect(shared).toEqual([
    { type: 'image/jpeg', isWide: true, isHigh: true },
    { url: expect.stringMatching(/\?question[\d-]+database\d+gametype\d+$/) },
  ])
})
