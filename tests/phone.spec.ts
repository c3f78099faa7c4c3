/*
 * These tests run the app in a simulated phone shell and check what passes between the two. The
 * shell is entered before the app loads and works in both directions: `call` yields the arguments
 * of a plugin call that the app makes, and `tell` raises a plugin event in the app. Tests that
 * need special settings, such as a social network or a newer app version, start a server of their
 * own and close it at the end.
 */
import { expect } from '@playwright/test'
import { startServer } from '../server/http/server'
import { Device } from '../server/testing/device'
import { startSocialNetwork } from '../server/testing/social-network'
import type { Card } from '../shared/records'
import { openMenu, signUp } from './accounts'
import { button, open, test, toast } from './app'
import { enterShell } from './shell'

test('the app starts in a phone’s shell, with the advertisements that the service knows, and opens links to questions', async ({
  page,
}) => {
  const shell = await enterShell(page)
  await open(page)
  await expect(button(page, /^Start now/).first()).toBeVisible()
  expect(await shell.call('AdMob', 'showBanner')).toMatchObject({ adId: 'below' })
  await shell.tell('AdMob', 'bannerAdSizeChanged', { width: 390, height: 60 })
  // Gives the lower edge of the tabs. While there is no box to measure, the defaults yield 0, so
  // the poll below tries again instead of failing.
  const bottom = async () => {
    const { y = 0, height = 0 } = (await page.getByRole('tab').first().boundingBox()) ?? {}
    return y + height
  }
  // A banner 60 high has to lift the tabs to 784, and the layout follows the event with some
  // delay, hence the poll.
  await expect.poll(bottom).toBe(844 - 60)

  await button(page, /^Start now/)
    .first()
    .tap()
  const question = page.locator('app-question')
  await expect(question).toBeVisible()
  // The card is read from the component's own property, because the link below needs its id and
  // database, which the page need not show.
  const { id, database } = await question.evaluate(
    element => (element as unknown as { question: { card: Card } }).question.card,
  )
  await open(page)
  // Keys and values run together without separators: id 12 in database 3 gives
  // `?question12database3gametype17`.
  const link = `https://study.example.org/?question${id}database${database}gametype17`
  await shell.tell('App', 'appUrlOpen', { url: link })
  await expect(page.getByRole('dialog').locator('app-question')).toBeVisible()
})

test('a learner signs in with the social network in the phone’s browser, which leads back', async ({
  context,
  page,
}) => {
  // The network starts first, since the server needs its settings.
  const network = await startSocialNetwork({ ann: { name: 'Ann Smith', friendIds: [] } }, 'ann')
  const server = await startServer({
    port: 0,
    database: ':memory:',
    appFolder: process.env.APP_FOLDER,
    social: network.settings,
  })
  const shell = await enterShell(page)
  await page.goto(server.address)
  await expect(page.locator('#cover')).toHaveCount(0)
  await openMenu(page, 'Login')
  await button(page, 'LOGIN WITH FACEBOOK').tap()
  const { url } = await shell.call('Browser', 'open')

  // A second page plays the phone's browser. It cannot follow a link with the app's own scheme, so
  // the test reads the link and hands it to the app as an event.
  const browser = await context.newPage()
  await browser.goto(url!, { waitUntil: 'commit' })
  const link = await browser.getByRole('link', { name: 'VEK' }).getAttribute('href')
  expect(link).toMatch(/^com\.tavrin\.vek:\/\/back\?/)
  // Only the value up to the next `&` is replaced, so `state=abc&x=1` becomes `state=other&x=1`.
  // The real link must still work after this one.
  await shell.tell('App', 'appUrlOpen', { url: link!.replace(/state=[^&]*/, 'state=other') })
  // The wait begins before the link arrives, so that a greeting that shows only briefly is not
  // missed.
  const greeting = toast(page, 'Hello Ann Smith')
  await shell.tell('App', 'appUrlOpen', { url: link! })
  await greeting
  await shell.call('Browser', 'close')
  await server.close()
  await network.close()
})

test('the phone is registered once notices may show, and a push message counts no notice twice', async ({
  page,
}) => {
  const shell = await enterShell(page)
  await open(page)
  await signUp(page, 'ann-phone')
  // Listening starts before the tap, as the request could otherwise be over before anyone waits
  // for it. A request without a body counts as an empty text.
  const registered = page.waitForRequest(request =>
    /updateDeviceInfo.*of this phone/.test(request.postData() ?? ''),
  )
  await button(page, 'Review calendar').tap()
  await registered

  // The second learner needs no browser: this device talks to the same server that the page came
  // from.
  const writer = new Device(new URL(page.url()).origin)
  await writer.signUp('bob-writes')
  const asked = { userId: writer.userId, search: 'ann-phone' }
  const [ann] = await writer.call('findProfiles', asked)
  await writer.call('addFriends', { userId: writer.userId, friendId: ann!.userId })
  const bell = button(page, /^Notifications/)
  await expect(bell).toHaveText('1')
  const counted = page.waitForResponse(response =>
    Boolean(response.request().postData()?.includes('getMessageByUser')),
  )
  await shell.tell('FirebaseMessaging', 'notificationReceived', {
    notification: { data: { message: 'bob-writes would like to be your friend' } },
  })
  // The bell already shows 1, so the check below would pass at once. Waiting for the messages to
  // be fetched again makes it judge the count after the push.
  await counted
  await expect(bell).toHaveText('1')
})

test('the reminder comes at the chosen hour, or not at all', async ({ page }) => {
  const shell = await enterShell(page)
  await open(page)
  await openMenu(page, 'Settings')
  const reminder = page.getByRole('switch', { name: /^Daily notification/ })
  const hour = page.getByRole('combobox')
  await hour.selectOption('13:00 PM')
  await reminder.uncheck()
  await expect(hour).toBeHidden()
  // Opening the app again shows that the switched-off reminder was stored. The hour chosen before
  // must also survive, as the last check proves.
  await open(page)
  await openMenu(page, 'Settings')
  await expect(reminder).not.toBeChecked()
  await reminder.check()
  await shell.call('LocalNotifications', 'requestPermissions')
  await expect(hour).toHaveValue('13')
})

test('a guest with an older phone app learns once that there is a newer one', async ({ page }) => {
  const server = await startServer({
    port: 0,
    database: ':memory:',
    appFolder: process.env.APP_FOLDER,
    newestApp: '99.0',
  })
  await enterShell(page)
  await open(page, server.address)
  await button(page, 'Notifications: 1').tap()
  const notice = page.getByText('A new version of this App is available')
  await expect(notice).toBeVisible()
  await button(page, 'Back').tap()
  await expect(button(page, 'Notifications')).toBeVisible()
  await server.close()
})
