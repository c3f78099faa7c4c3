/*
 * Drives the app in a browser through what surrounds the games: notices, discussions, reports and
 * feedback, the tutorial, recordings, a new release and the dictionary. Where another learner is
 * needed, a `Device` calls the service without a browser, and the page has to show what came of
 * it. The network fails in two ways: a context is set off-line, or a proxy before the service is
 * cut. Most steps wait for something visible before the next one, so their order matters. Whatever
 * passes quickly, like a toast or a request, is waited for before the tap that causes it.
 */
import { expect } from '@playwright/test'
import app from '../package.json' with { type: 'json' }
import { appId, Device } from '../server/testing/device'
import { Discussion } from '../shared/records'
import { TalkType } from '../shared/records/codes'
import { openMenu, signUp } from './accounts'
import {
  answerRight,
  beginSingles,
  button,
  goOffline,
  heading,
  keepApp,
  open,
  serviceAddress,
  setBuildTime,
  tapInFeedback,
  tapInTab,
  tapToReload,
  test,
  toast,
} from './app'
import { startProxy } from './proxy'

test('notices say what others did, and are new only once', async ({ page }) => {
  await button(page, /^Notifications/).tap()
  await expect(page.getByText('You must log in to use this feature')).toBeVisible()
  await button(page, 'Back').last().tap()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await signUp(page, 'reader')

  // The writer uses the origin of the page, so that both learners meet on the same server.
  const writer = new Device(new URL(page.url()).origin)
  await writer.signUp('writer', { name: 'Wendy' })
  const { userId } = writer
  const [reader] = await writer.call('findProfiles', { userId, search: 'reader' })
  await writer.call('addFriends', { userId, friendId: reader!.userId })

  await button(page, /^Notifications/).tap()
  const rows = page.locator('app-notices app-list-item')
  await expect(rows).toHaveText([/Wendy would like to be your friend/])
  await expect(rows.locator('app-badge')).toBeVisible()
  await button(page, 'Back').last().tap()
  // The closed list has to be gone first. Otherwise the next count could still see the old row
  // instead of the reopened one.
  await expect(rows).toHaveCount(0)
  await button(page, /^Notifications/).tap()
  await expect(rows).toHaveCount(1)
  // Checked after the row is there, since an empty list has no badge either.
  await expect(rows.locator('app-badge')).toHaveCount(0)
})

test('answers are news until their discussion was on the screen', async ({ page }) => {
  const ask = async (discussion = page.locator('app-talk')) => {
    await discussion.getByRole('textbox').fill('Who can explain this?')
    await discussion.getByRole('button', { name: 'Send' }).tap()
    await expect(discussion.locator('app-comment')).toContainText('Who can')
  }
  await signUp(page, 'asking-ann')
  const writer = new Device(new URL(page.url()).origin)
  await writer.signUp('answerer', { name: 'Wendy' })
  // The parent is a comment's id for a reply, or a course's id for a comment on that course. The
  // type has to match it.
  const answer = async (parentId: string, type: number) => {
    const discussion = { appId, content: 'I can', parentId, type, userId: writer.userId }
    await writer.call('insert', { discussion: Discussion.create(discussion) })
  }
  const bell = button(page, /^Notifications/)

  await openMenu(page, 'Discussion')
  await ask()
  // Gives undefined while the service has no comment yet. That makes it fit for polling, and later
  // it gives the id to reply to.
  const asked = async () =>
    (await writer.call('getDiscussions', { time: 0, limit: 1, parentId: appId }))[0]?.id
  await expect.poll(asked).toBeDefined()
  await button(page, 'Back').last().tap()
  // Another screen has to cover the discussion before the answer comes. An answer that arrives in
  // view would not be news.
  await openMenu(page, 'Post')
  await expect(page.getByText('Nothing here yet')).toBeVisible()
  await answer((await asked())!, TalkType.reply)
  await button(page, 'Back').tap()
  await expect(bell).toHaveText('1')

  await openMenu(page, 'Classes')
  // Another test counts the comments of the first course.
  const course = 'How memory works, and how to study'
  await button(page, course).tap()
  await page.getByRole('tab', { name: 'Discussion' }).tap()
  await ask(page.getByRole('tabpanel', { name: 'Discussion' }))
  await expect(page.getByRole('tab', { name: 'Discussion (1)' })).toBeVisible()
  // Leaves the discussion for the other tab. The answer that comes now raises the count of the tab
  // from 1 to 2, but it was never in view, so the bell has to go from 1 to 2 as well.
  await page.getByRole('tab', { name: 'Content' }).tap()
  await expect(page.locator('app-talk')).not.toBeInViewport()
  const courses = await writer.call('getCourses', { since: -1 })
  await answer(courses.find(({ name }) => name === course)!.id!, TalkType.item)
  await expect(page.getByRole('tab', { name: 'Discussion (2)' })).toBeVisible()
  await button(page, 'Back').tap()
  await button(page, 'Back').tap()
  await expect(bell).toHaveText('2')
  await bell.tap()
  await button(page, /^Wendy just commented/).tap()
  await expect(page.locator('app-talk-panel'), 'it tells where the answer was given').toContainText(
    course,
  )
})

test('a report stays in its form until the service has it', async ({ page }) => {
  await beginSingles(page)
  await answerRight(page)
  await tapInFeedback(page, 'Report issues')
  await button(page, /^Other issues/).tap()
  await page.getByLabel('Email').fill('a@b')
  await page.getByLabel('Title').fill('A blot')
  await button(page, 'Send').tap()
  await expect(page.getByText('Email is invalid')).toBeVisible()
  await page.getByLabel('Email').fill('a@b.org')
  await button(page, 'Send').tap()
  await expect(page.getByText('Email, title and description cannot be empty')).toBeVisible()
  await page.getByLabel('Description').fill('On the map')

  await page.context().setOffline(true)
  // Waiting starts before the tap, because a toast may be gone again by the time the tap is done.
  const refusal = toast(page, 'You are in off-line mode')
  await button(page, 'Send').tap()
  await refusal
  // The refused report must keep its fields, as the second "Send" relies on them without filling
  // anything again.
  await expect(page.getByLabel('Title')).toHaveValue('A blot')
  await page.context().setOffline(false)
  const thanks = toast(page, 'You have successfully submitted. Thank you!')
  await button(page, 'Send').tap()
  await thanks
  await expect(button(page, 'Continue')).toBeVisible()
})

test('half-written feedback is still there after a reload, and says of which build it is', async ({
  page,
}) => {
  const message = page.getByLabel('Message')
  await openMenu(page, 'Feedback')
  await message.fill('I wish')
  await open(page)
  await openMenu(page, 'Feedback')
  await expect(message).toHaveValue('I wish')
  await page.getByLabel('Email').fill('a@b.org')
  await setBuildTime(page, '2026-12-28/23:59:59')
  // Other requests may be sent too, so the right one is known by the message in its body. Requests
  // without a body have null there, hence the question mark.
  const request = page.waitForRequest(each => !!each.postData()?.includes('I wish'))
  await button(page, 'Send').tap()
  expect((await request).postData()).toContain(
    `Version: ${app.version}<br>BuildTime: 2026-12-28/23:59:59<br>`,
  )
})

test('the menu points to the tutorial until it was seen, or passed over a few times', async ({
  page,
}) => {
  const dot = page.locator('app-header app-badge .dot')
  await expect(dot).toBeVisible()
  // Opening the menu counts as a visit, even if the tutorial is passed over. After three of them
  // and a reload, the dot is gone.
  for (let visit = 0; visit < 3; visit++) {
    await button(page, 'Menu').tap()
    await expect(button(page, /^Tutorial/)).toBeVisible()
    await page.keyboard.press('Escape')
  }
  await open(page)
  // Home has to be drawn first, since a dot is also hidden on a page that is still empty.
  await expect(button(page, /^Start now/).first()).toBeVisible()
  await expect(dot).toBeHidden()

  // Forgetting the visits brings the dot back, so that what hides it below can only be the
  // finished tutorial.
  await page.evaluate(() => localStorage.removeItem('menuVisits'))
  await open(page)
  await expect(dot).toBeVisible()
  await openMenu(page, /^Tutorial/)
  // The tutorial opens at 1/7. Five taps lead to 2/7 up to 6/7, and the tap after the loop to the
  // last step with its "Got it".
  for (const step of [2, 3, 4, 5, 6]) {
    await button(page, 'Next').tap()
    await expect(page.getByRole('img', { name: `${step}/7` })).toBeVisible()
  }
  await button(page, 'Next').tap()
  await button(page, 'Got it').tap()
  await expect(button(page, /^Start now/).first()).toBeVisible()
  await expect(dot).toBeHidden()
})

test('recordings come online by themselves, and without a network once they were downloaded', async ({
  page,
}) => {
  const proxy = await startProxy(serviceAddress())
  await open(page, proxy.address)
  const sound = page.locator('app-question app-sound')
  // Needs a running game with a recording. It also leaves that game, agreeing to the question that
  // follows, so the next call needs another "Start".
  const isHeard = async () => {
    await sound.getByRole('button', { name: 'Listen' }).tap()
    await expect(sound.getByRole('slider')).toBeVisible()
    await button(page, 'Back').tap()
    await button(page, 'Ok').tap()
  }
  await tapInTab(
    page.locator('app-topic-item', { hasText: 'Intervals by ear' }).getByText('See all'),
  )
  await button(page, 'Start').tap()
  await isHeard()

  const offer = button(page, 'Download media')
  await keepApp(page)
  // The first download has to fail, to show that it can be tried again once the connection is
  // back.
  proxy.cut()
  await offer.tap()
  await expect(button(page, 'Try Again')).toBeVisible()
  proxy.mend()
  await button(page, 'Try Again').tap()
  await expect(page.getByText('Successfully Done')).toBeVisible()
  await button(page, 'Ok').tap()
  await expect(offer).toBeHidden()
  await goOffline(page)
  await button(page, 'Start').tap()
  await isHeard()
  proxy.close()
})

test('a page from before a release leads to the new version', async ({ browser }) => {
  // Requests that a service worker answers would pass by the route below, so there must be none.
  // Without `hasTouch`, Playwright refuses to tap.
  const context = await browser.newContext({ serviceWorkers: 'block', hasTouch: true })
  const page = await context.newPage()
  await open(page)
  // Set only after the app was opened: home loads as usual, but the code of a screen opened later
  // is missing, as it is after a release.
  await context.route('**/statistics-activity-*', route => route.fulfill({ status: 404 }))
  await openMenu(page, 'Statistics')
  await expect(page.getByText('There may be a new version')).toBeVisible()
  await context.unrouteAll()
  await tapToReload(page, button(page, /^try again$/i))
  await openMenu(page, 'Statistics')
  await expect(heading(page, 'Statistics')).toBeVisible()
  await context.close()
})

test('the dictionary asks for the learner’s language, and the game goes on in it', async ({
  page,
}) => {
  await beginSingles(page)
  await answerRight(page)
  await button(page, 'Dictionary').tap()
  const picker = page.locator('app-language-picker')
  await expect(picker).toContainText('Select your native language to use Dictionary')
  const refusal = toast(page, 'The dictionary does not support this language yet')
  await button(page, 'Save').tap()
  await refusal

  const question = page.locator('app-question')
  // Kept for comparing: the buttons turn French, while the question on the screen has to stay the
  // same, word for word.
  const before = await question.innerText()
  await button(page, 'Dictionary').tap()
  // The context also reports the requests of service workers, which the page alone doesn't. The
  // wait begins before the language is saved, so that an early response isn't missed.
  const arrived = page.context().waitForEvent('response', {
    predicate: response => /dictionary.*\.db/.test(response.url()),
  })
  await picker.getByRole('radio', { name: 'Français' }).tap()
  await button(page, 'Save').tap()
  await expect(button(page, 'Dictionnaire')).toHaveAttribute('aria-pressed', 'true')
  await expect(button(page, 'Continuer')).toBeVisible()
  expect(await question.innerText()).toBe(before)

  // Once the file has come, the network is taken away, so the meaning has to be found on the
  // device.
  await arrived
  await page.context().setOffline(true)
  await page.locator('app-word-list').getByRole('option').first().press('Enter')
  const meaning = page.locator('app-word-popup p')
  // Any visible text passes here, even the message that nothing was found, which the next line
  // rules out.
  await expect(meaning).toHaveText(/\S/)
  await expect(meaning).not.toHaveText('Aucun résultat')
})

test('keys lead to each word of the dictionary, and back', async ({ page }) => {
  // Runs before the scripts of each page loaded from now on. The page that is already there has to
  // be opened again to start with this language.
  await page.addInitScript(() => localStorage.setItem('nativeLanguage', '21'))
  await open(page)
  // The first questions at home may be only pictures. These all have a text.
  await tapInTab(button(page, /^A bit of everything/))
  await button(page, /^Surprising answers/).tap()
  await expect(page.locator('app-question app-markup').first()).toBeVisible()
  const dictionary = button(page, 'Dictionnaire')
  await dictionary.press('Enter')
  const words = page.locator('app-word-list').getByRole('option')
  await expect(words.first()).toBeFocused()
  await page.keyboard.press('ArrowRight')
  // The reversed word is what the test service gives as its translation: "map" would become "fr:
  // pam".
  const second = (await words.nth(1).getAttribute('aria-label'))!
  await page.keyboard.press('Enter')
  const meaning = page.locator('app-word-popup .box')
  // The service adds to what the device knows.
  await expect(meaning).toContainText(`fr: ${[...second].reverse().join('')}`)
  // Each Escape closes one layer and gives the focus back to where it was opened: first to the
  // second word, then to the button of the dictionary.
  await page.keyboard.press('Escape')
  await expect(meaning).toHaveCount(0)
  await expect(words.nth(1)).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(words).toHaveCount(0)
  await expect(dictionary).toBeFocused()
})

test('the tutorial leads to a tour of home, which shows each thing and is offered once', async ({
  page,
}) => {
  // Taps "Next" six times, from 1/7 to the last step, and stops there. The caller decides which of
  // the last buttons to tap.
  const toTheEnd = async () => {
    await openMenu(page, /^Tutorial/)
    for (let step = 1; step < 7; step++) {
      await expect(page.getByRole('img', { name: `${step}/7` })).toBeVisible()
      await button(page, 'Next').tap()
    }
    await expect(button(page, 'Got it')).toBeVisible()
  }
  const tour = page.getByRole('dialog', { name: 'Tutorial' })
  await toTheEnd()
  await button(page, 'Show me around').tap()
  await expect(tour).toContainText('a daily review calendar')
  // A tour that was left early doesn't count as seen, so it has to be offered again below.
  await page.goBack()
  await expect(tour).toHaveCount(0)

  await toTheEnd()
  await button(page, 'Show me around').tap()
  await expect(tour.getByRole('button', { name: 'Continue' })).toBeFocused()
  // Enter reaches the tour only through the focused button, so the focus is checked first.
  await page.keyboard.press('Enter')
  await expect(tour).toContainText('Three a day are enough')
  await page.keyboard.press('Enter')
  await expect(tour).toContainText('Tap on a topic')
  await tour.getByRole('button', { name: 'Ok' }).tap()
  await expect(tour).toHaveCount(0)

  await toTheEnd()
  await expect(button(page, 'Show me around')).toHaveCount(0)
})
