/*
 * Puts first visits, and later ones on damaged or full devices, through what can go wrong: files
 * that are late, lost or replaced, storage that is blocked, deleted or used up, and a browser that
 * is killed. Files are withheld by routes, mostly with the service worker blocked, and the tests
 * then lift the route to see whether the app recovers. Where data has to outlive the browser, a
 * profile folder is opened again by the next launch. What reached the service is checked through a
 * second device of the same learner.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import {
  type Browser,
  type BrowserContext,
  chromium,
  expect,
  type Page,
  type Route,
} from '@playwright/test'
import { appId, Device } from '../server/testing/device'
import { UserSetting } from '../shared/records'
import { passwordValue } from '../shared/wire/password'
import { logOut, openMenu, signIn, signUp } from './accounts'
import {
  answerRight,
  button,
  leaveGame,
  open,
  serviceAddress,
  tapToReload,
  test,
  waitOutDoubleTap,
} from './app'

/** Ends all processes of a browser at once, so that it can't store anything more. */
async function kill(context: BrowserContext) {
  // The browser itself names its processes. SIGKILL can't be caught, so none of them gets to write
  // what it still holds, as an orderly close would allow. The close event is listened for before
  // the first kill, or it could be missed.
  const session = await context.browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  const closed = context.waitForEvent('close')
  for (const { id } of processInfo) process.kill(id, 'SIGKILL')
  await closed
}

/** How many changes SQLite doesn't have yet. */
const countEntries = () =>
  new Promise<number>((resolve, reject) => {
    // This is handed to page.evaluate and runs inside the page, so it can use nothing from the
    // test around it. Opened without a version, an existing database keeps the one it has.
    const opening = indexedDB.open('journal')
    opening.onsuccess = () => {
      const count = opening.result.transaction('entries').objectStore('entries').count()
      count.onsuccess = () => resolve(count.result)
      count.onerror = reject
    }
  })

const sound = (page: Page) => page.getByRole('switch', { name: 'Sound' })
const openness = (page: Page) => page.getByRole('switch', { name: 'Visible to others' })

test('what a learner does before SQLite has loaded outlives the browser, once @oldest', async ({
  launchOptions,
  hasTouch,
  viewport,
}, testInfo) => {
  const profile = testInfo.outputPath('profile')
  // Each visit launches a browser on the same profile folder and so finds what the one before has
  // stored. Without the engine, the request for SQLite's file is left unanswered rather than
  // refused, which keeps the app in the state before SQLite has loaded.
  const visit = async (hasEngine: boolean) => {
    const options = { ...launchOptions, hasTouch, viewport }
    const context = await chromium.launchPersistentContext(profile, options)
    if (!hasEngine) await context.route('**/sqlite3-*.wasm', () => {})
    const page = context.pages()[0]!
    await open(page)
    return { context, page }
  }

  const first = await visit(false)
  await openMenu(first.page, 'Settings')
  await sound(first.page).uncheck()
  await openness(first.page).uncheck()
  await kill(first.context)

  const { context, page } = await visit(false)
  await openMenu(page, 'Settings')
  await expect(openness(page)).not.toBeChecked()
  // Sound was switched off in the first visit and is switched on in this one, so the later of two
  // waiting changes has to win. Visibility is left alone and must stay off.
  await sound(page).check()
  await page.reload()
  await openMenu(page, 'Discussion')
  await page.getByRole('textbox').fill('Half a thought')
  await button(page, 'Back').tap()
  // The other tabs may have theirs already.
  await page.locator('app-next-step .big').first().tap()
  await answerRight(page)
  await button(page, 'Continue').tap()
  await answerRight(page)
  await expect(button(page, 'Continue')).toBeVisible()
  // The game is still going on, so its two answers have to be stored one by one and not at its
  // end.
  await kill(context)

  const practised = []
  // The first round still lacks SQLite, the second brings it for the first time, and the third
  // finds it there again. Between them they show the waiting changes before, during and after
  // their transfer.
  for (const hasEngine of [false, true, true]) {
    const { context, page } = await visit(hasEngine)
    await openMenu(page, 'Settings')
    await expect(sound(page)).toBeChecked()
    await expect(openness(page)).not.toBeChecked()
    await button(page, 'Back').tap()
    practised.push(
      await page
        .getByText(/You practiced \d+ questions/)
        .first()
        .innerText(),
    )
    await openMenu(page, 'Discussion')
    await expect(page.getByRole('textbox')).toHaveValue('Half a thought')
    await kill(context)
  }
  // The three texts must be the same. If the answers were lost on their way into SQLite, or
  // counted again at the next start, the number in one of them would differ.
  expect(new Set(practised).size, practised.join()).toBe(1)
})

test('a browser that stores nothing can be used, and says what that means', async ({
  launchOptions,
}, testInfo) => {
  const profile = testInfo.outputPath('profile')
  // The folder and its preferences must be there before the launch, because the browser reads them
  // as it starts. Blocking cookies there also denies the page its other storage.
  mkdirSync(`${profile}/Default`, { recursive: true })
  const blocked = { profile: { default_content_setting_values: { cookies: 2 } } }
  writeFileSync(`${profile}/Default/Preferences`, JSON.stringify(blocked))
  const context = await chromium.launchPersistentContext(profile, {
    ...launchOptions,
    hasTouch: true,
  })
  const page = context.pages()[0]!
  await open(page)
  await expect(page.getByText('Your progress is lost')).toBeVisible()
  await button(page, 'Ok').tap()
  await openMenu(page, 'Settings')
  await sound(page).uncheck()
  await button(page, 'Back').tap()
  // The screen is built up again here, so the change must have been kept in memory at least.
  await openMenu(page, 'Settings')
  await expect(sound(page)).not.toBeChecked()
  await context.close()
})

test('whose login the browser has deleted can log in again, or go on as a guest @oldest', async ({
  page,
}) => {
  const address = page.url()
  const question = page.getByText('You were logged in here as forgetful')
  // Deletes the private files of the origin and the journal. Cookies and localStorage aren't
  // touched, so a trace of the former login can remain for the question that the app is to ask.
  const deleteData = async () => {
    const folder = await navigator.storage.getDirectory()
    for await (const name of folder.keys()) await folder.removeEntry(name, { recursive: true })
    // Where the login is until SQLite has loaded.
    const deletion = indexedDB.deleteDatabase('journal')
    await new Promise(resolve => deletion.addEventListener('success', resolve))
  }
  const openWithoutData = async () => {
    // A plain file of the same origin reaches the same storage while the app isn't running, which
    // would otherwise keep its files open. The address has to end with a slash for this.
    await page.goto(`${address}licences.md`)
    // The files stay locked for a moment.
    await expect(() => page.evaluate(deleteData)).toPass()
    await open(page, address)
  }
  await signUp(page, 'forgetful')
  await openWithoutData()
  await question.waitFor()
  await button(page, 'Login').tap()
  await signIn(page, 'forgetful')

  await openWithoutData()
  await question.waitFor()
  await button(page, 'Cancel').tap()
  await open(page, address)
  await openMenu(page, 'Login')
  // The guest has declined once, and a further start must not ask again.
  await expect(question).toHaveCount(0)
})

/** A page that isn't stored on the device yet, without some of its files. */
async function openWithout(browser: Browser, file: RegExp, lose: (route: Route) => unknown) {
  // Without a service worker the requests reach the route. What happens to a matching one is up to
  // "lose": abort makes it fail at once, while a function that does nothing leaves it pending. The
  // tap at the end already begins the first game, and whoever calls this has to close the context.
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    serviceWorkers: 'block',
  })
  await context.route(file, lose)
  const page = await context.newPage()
  await open(page)
  await page.locator('app-next-step .big').first().tap()
  return page
}

test('a first visit greets before any other file has arrived, and says if these fail @oldest', async ({
  browser,
}) => {
  const context = await browser.newContext({ hasTouch: true, serviceWorkers: 'block' })
  const waiting: Route[] = []
  // Keeps the requests instead of answering them, so that the page has to show something with its
  // own HTML alone.
  await context.route('**/assets/**', route => void waiting.push(route))
  const page = await context.newPage()
  // The load event can't come while the assets are held back, so waiting for more than the first
  // bytes would hang here.
  await page.goto(serviceAddress(), { waitUntil: 'commit' })
  await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint').length)
  await expect(page.getByRole('progressbar')).toBeVisible()

  // First the held requests fail, then the route goes, so that the reload by "Try again" gets its
  // files.
  for (const route of waiting) await route.abort()
  await context.unroute('**/assets/**')
  await expect(page.getByText('The app could not start.')).toBeVisible()
  await tapToReload(page, page.getByRole('link', { name: 'Try again' }))
  await expect(page.locator('app-next-step .big').first()).toBeVisible()
  await context.close()
})

test('the app starts without the script that a virus scanner adds to its page', async ({
  browser,
}) => {
  const context = await browser.newContext({ hasTouch: true, serviceWorkers: 'block' })
  // The page keeps the status and headers of the real response, and only its body gets one more
  // script. Names that end in .test are reserved and lead nowhere, so this script can't arrive.
  await context.route(serviceAddress(), async route => {
    const response = await route.fetch()
    const added = '<script src="https://scanner.test/added.js"></script></body>'
    await route.fulfill({ response, body: (await response.text()).replace('</body>', added) })
  })
  const page = await context.newPage()
  await open(page)
  await expect(page.locator('app-next-step .big').first()).toBeVisible()
  await context.close()
})

test('a part of the app that gets lost on its way opens on the next tap @oldest', async ({
  browser,
}) => {
  // A file can be refused at once or stay on its way without an answer. The second case needs the
  // app to give up by itself.
  const ways = [(route: Route) => route.abort(), () => {}]
  for (const lose of ways) {
    const page = await openWithout(browser, /first-question/, lose)
    await page.getByText('This part of the app cannot be loaded').waitFor()
    // The route is lifted before the message is closed, so the next tap must ask for the file
    // again and not settle for the earlier failure.
    await page.context().unroute(/first-question/)
    await button(page, 'Cancel').tap()
    await waitOutDoubleTap(page)
    await page.locator('app-next-step .big').first().tap()
    await expect(page.locator('app-question')).toBeVisible()
    await page.context().close()
  }
})

test('an interrupted game counts as soon as the part that saves it arrives', async ({
  browser,
}) => {
  // The pattern isn't meant to match a file: the helper just provides a game that has begun, in a
  // browser without a service worker.
  const page = await openWithout(browser, /never/, () => {})
  await answerRight(page)
  await expect(button(page, 'Continue')).toBeVisible()
  await page.context().route(/first-question/, route => route.abort())
  await open(page)
  const practised = page.getByText(/You practiced \d+ question/).first()
  await expect(page.locator('app-next-step .big').first()).toBeVisible()
  // Home is there already, but the answer isn't counted while the part that saves it keeps
  // failing.
  await expect(practised).toBeHidden()
  await page.context().unroute(/first-question/)
  // Nothing is tapped or reloaded in between, so the app has to try again by itself.
  await expect(practised).toBeVisible()
  await page.context().close()
})

test('home does not wait for the part that saves an interrupted game', async ({ browser }) => {
  const page = await openWithout(browser, /never/, () => {})
  await answerRight(page)
  await expect(button(page, 'Continue')).toBeVisible()
  await page.context().route(/first-question/, () => {})
  // The race yields the failed request if that comes first, and undefined if home does, because
  // waitFor has no result. Both sides listen before the reload, and home counts only after the
  // load event, so the old page can't win.
  const first = Promise.race([
    page.waitForEvent('requestfailed', request => /first-question/.test(request.url())),
    page.waitForEvent('load').then(() => page.locator('app-next-step .big').first().waitFor()),
  ])
  await page.reload()
  expect(await first, 'home comes before the request is given up').toBeUndefined()
  await page.context().close()
})

test('the vocabulary waits for the parts of the app, which a tap would fetch', async ({
  browser,
}) => {
  const context = await browser.newContext({ hasTouch: true })
  // The wait begins before there is a page, so that an early request for the vocabulary would be
  // noticed too. The service worker stays allowed here, as its state is what counts.
  const vocabulary = context.waitForEvent('request', request => /language_.*db/.test(request.url()))
  const page = await context.newPage()
  await page.goto(serviceAddress())
  await vocabulary
  const stored = async () => (await navigator.serviceWorker.getRegistration())?.active?.state
  // A worker becomes active only after its installation has succeeded, so this state shows that
  // the installation didn't lose to the vocabulary.
  expect(await page.evaluate(stored)).toBe('activated')
  await context.close()
})

test('a log-out whose parts got lost on their way says so once', async ({ browser }) => {
  const context = await browser.newContext({ hasTouch: true, serviceWorkers: 'block' })
  const page = await context.newPage()
  await open(page)
  await signUp(page, 'parted')
  // Two files are lost at once, yet closing one message must leave none behind.
  const parts = /\/(first-question|login)-[^/]*\.js/
  await context.route(parts, route => route.abort())
  // Opening the app anew drops the modules that the page had in memory, so the log-out has to
  // request them again.
  await open(page)
  await openMenu(page, 'Logout')
  const message = page.getByText('This part of the app cannot be loaded')
  await message.waitFor()
  await button(page, 'Cancel').tap()
  await expect(message).toHaveCount(0)
  await context.unroute(parts)
  await logOut(page)
  await context.close()
})

test('a game whose parts a newer version has replaced offers a fresh start', async ({
  browser,
}) => {
  // Unlike an aborted request, a 404 is an answer: the connection works, but the file is gone.
  // Trying again then has to reload the page, for which the test waits with tapToReload.
  const page = await openWithout(browser, /-question-.*\.js/, route =>
    route.fulfill({ status: 404 }),
  )
  await page.getByText('This part of the app cannot be loaded').waitFor()
  await page.context().unroute(/-question-.*\.js/)
  await tapToReload(page, button(page, 'Try Again').last())
  await page.locator('app-next-step .big').first().tap()
  await expect(page.locator('app-question')).toBeVisible()
  await page.context().close()
})

test('the first game needs only the scripts that a first visit asks for at once @oldest', async ({
  browser,
}) => {
  // The HTML as the service sends it tells which scripts are asked for at once. Apart from these,
  // the route lets through just the part with the first question.
  const asked = await (await fetch(serviceAddress())).text()
  const page = await openWithout(browser, /\/assets\/.*\.js$/, route => {
    const { pathname } = new URL(route.request().url())
    const isFirst = asked.includes(pathname) || pathname.includes('/first-question-')
    return isFirst ? route.continue() : route.abort()
  })
  for (let question = 1; question <= 10; question++) {
    await page.getByText(`${question}/10`, { exact: true }).waitFor()
    await answerRight(page)
    await button(page, 'Continue').tap()
  }
  // After the tenth question the next part is really missing, which also proves that the route was
  // at work during the game.
  await page.getByText('This part of the app cannot be loaded').waitFor()
  await page.context().close()
})

test('a full device opens, says so, sends what waits, and lets people log out', async ({
  page,
  context,
}) => {
  await signUp(page, 'collector')
  // A second device of the same learner, without a browser. It changes settings from elsewhere and
  // shows what the service has received.
  const tablet = new Device(serviceAddress())
  await tablet.signIn('collector', passwordValue('collector', 'secret1'))
  const { userId } = tablet
  const settings = () => tablet.call('getUserSetting', { userId, since: -1 })
  await openMenu(page, 'Settings')
  await sound(page).waitFor()
  await button(page, 'Back').tap()
  // The other tabs may have theirs already.
  await page.locator('app-next-step .big').first().tap()
  await answerRight(page)
  // From here on, the answer and the switched-off sound can't be sent and wait on the device.
  await context.setOffline(true)
  await leaveGame(page)
  await button(page, 'Back').tap()
  await openMenu(page, 'Settings')
  await sound(page).uncheck()
  // The phone can't send its own change before it has this one.
  const changed = UserSetting.create({ ...(await settings()), userId, hourPush: 9 })
  await tablet.call('updateUserSetting', { records: [changed] })
  const devTools = await context.newCDPSession(page)
  const { origin } = new URL(page.url())
  // The quota of 1000 bytes is meant to be less than what is stored already, so that new data
  // finds no room while the old stays readable.
  await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1000 })
  await context.setOffline(false)

  await open(page)
  await expect(page.getByText('There is no room left')).toBeVisible()
  await button(page, 'Ok').tap()
  // The sound was changed on this page and the hour on the tablet. Both must be there in the end,
  // so neither side may overwrite the record of the other as a whole.
  await expect.poll(settings).toMatchObject({ usingSound: 0, hourPush: 9 })
  // The range reaches some 116 days ahead (1e10 ms), so the answers given just now lie well within
  // it.
  const answered = { userId, appId, from: 0, to: Date.now() + 1e10 }
  await expect.poll(() => tablet.call('getCardProgress', answered)).not.toHaveLength(0)
  await openMenu(page, 'Settings')
  // A change made while the device is full has to reach the service as well, and not only those
  // that were waiting before.
  await openness(page).uncheck()
  await expect.poll(settings).toMatchObject({ privacy: 0 })
  await button(page, 'Back').tap()
  // There is nothing left that only this device has, so it doesn't ask.
  await logOut(page)
  await open(page)
  await button(page, 'Ok').tap()
  await openMenu(page, 'Login')
})

test('a full device without content can be used, and downloads nothing in vain', async ({
  launchOptions,
  hasTouch,
  viewport,
}, testInfo) => {
  const options = { ...launchOptions, hasTouch, viewport }
  const context = await chromium.launchPersistentContext(testInfo.outputPath('profile'), options)
  const page = context.pages()[0]!
  const content = /content\/.*\.(db|sqlite)/
  // The content is kept away during the first start, so the device becomes full before it has been
  // stored.
  await context.route(content, route => route.abort())
  await open(page)
  await openMenu(page, 'Settings')
  await sound(page).uncheck()
  // Until SQLite has it.
  await expect.poll(() => page.evaluate(countEntries)).toBe(0)
  const devTools = await context.newCDPSession(page)
  const { origin } = new URL(page.url())
  await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1000 })
  // The downloads could succeed again from here on. An empty list at the end therefore means that
  // the app didn't ask, not that the route was in the way.
  await context.unroute(content)

  const downloads: string[] = []
  // Listening starts before the app is opened, so requests during its start count too.
  context.on('request', request => {
    if (content.test(request.url())) downloads.push(request.url())
  })
  await open(page)
  await button(page, 'Ok').tap()
  await openMenu(page, 'Settings')
  await expect(sound(page)).not.toBeChecked()
  // The second try comes after three seconds.
  await page.waitForTimeout(5000)
  expect(downloads).toEqual([])
  await context.close()
})
