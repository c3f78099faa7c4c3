/*
 * Checks the frame around the games: starting with and without a network, going back, the chosen
 * language, and what is shown while files are late or lost. It uses the plain test of Playwright,
 * so the tests open the app themselves, mostly through openApp. Routes stand in for a bad
 * connection, and an installed clock spares the waits for long time limits. Toasts are awaited by
 * a promise that is created before the step that brings them up.
 */
import { expect, type Page, type Route, test } from '@playwright/test'
import app from '../package.json' with { type: 'json' }
import { answerAll, answerRight, goOffline, setBuildTime, toast } from './app'

const menuButton = (page: Page) => page.getByRole('button', { name: 'Menu' })

async function openApp(page: Page) {
  await page.goto('/')
  await expect(menuButton(page)).toBeVisible()
  // The menu button can count as visible while the cover still lies above it, so the cover has to
  // be gone as well.
  await expect(page.locator('#cover')).toHaveCount(0)
}

test('a later visit starts without a network, and nothing comes from elsewhere', async ({
  page,
  context,
  baseURL,
}) => {
  const elsewhere: string[] = []
  const refused: string[] = []
  context.on('request', request => {
    // Addresses that begin with "data:" carry their content themselves and reach no other server.
    if (!request.url().startsWith(baseURL!) && !request.url().startsWith('data:')) {
      elsewhere.push(request.url())
    }
  })
  // The browser reports what the policy of the page has blocked on the console, so an attempt that
  // was stopped is noticed too.
  page.on('console', message => {
    if (message.text().includes('Content Security Policy')) refused.push(message.text())
  })
  await openApp(page)
  await goOffline(page)
  const warning = toast(page, 'You are in off-line mode')
  await openApp(page)
  await warning
  expect(elsewhere).toEqual([])
  expect(refused).toEqual([])
})

test('back closes the menu first, and leaves the app only when pressed twice', async ({ page }) => {
  // The blank page gives the tab an entry before the app, to which the last step back can lead.
  // The clock is installed before the app loads, so that its timers run on it.
  await page.goto('about:blank')
  await page.clock.install()
  await openApp(page)
  await menuButton(page).click()
  const menu = page.getByRole('dialog', { name: 'Menu' })
  await expect(menu).toBeVisible()

  await page.goBack()
  await expect(menu).toBeHidden()
  await expect(menuButton(page)).toBeFocused()
  // The second press must come within three seconds.
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.goBack()
  await expect(page.getByText('Tap back again to exit')).toBeVisible()
  await expect(menuButton(page)).toBeVisible()
  // Where the app began the tab, only the browser can leave it.
  await page.waitForFunction('!navigation.canGoBack')
  await page.goBack()
  await expect(page).toHaveURL('about:blank')
})

test('the app speaks the language that the learner chose', async ({ page }) => {
  // The script runs before those of the page, so the app finds the choice at its first start.
  await page.addInitScript(() => localStorage.setItem('nativeLanguage', '62'))
  await page.goto('/')
  // One second before midnight: a shift to a later time zone would show the 29th instead of the
  // 28th.
  await setBuildTime(page, '2026-12-28/23:59:59')
  await page.getByRole('button', { name: 'Trình đơn' }).click()
  await expect(page.getByText(`Phiên bản ${app.version} - 28 thg 12`)).toBeVisible()
  await expect(page.locator('html')).toHaveAttribute('lang', 'vi')
  // The app has languages of its own.
  await expect(page.locator('html')).toHaveAttribute('translate', 'no')
})

test('a device without room says so @oldest', async ({ page, context, baseURL }) => {
  const devTools = await context.newCDPSession(page)
  // The first quota is tiny, while the second lets more be stored before it is used up, so the
  // message must come in both cases.
  for (const quotaSize of [100, 300_000]) {
    await devTools.send('Storage.overrideQuotaForOrigin', { origin: baseURL!, quotaSize })
    await page.goto('/')
    await expect(page.getByText('There is no room left')).toBeVisible({ timeout: 20_000 })
  }
})

test('a first visit that is cut off says so, and goes on when the network is back @oldest', async ({
  page,
  context,
}) => {
  await page.route(/\.(wasm|sqlite)/, route => route.abort())
  // The part with the result is requested during the start, so it has to be waited for before the
  // app is opened.
  const lastPart = page.waitForResponse(/result-activity/)
  const warning = toast(page, 'The app isn’t complete yet.')
  await openApp(page)
  await warning
  // Also waits for the modules that it imports.
  await page.evaluate(async address => void (await import(address)), (await lastPart).url())
  await context.setOffline(true)
  // The databases are missing and the network is gone, so the game has to make do with what has
  // arrived so far.
  await page.getByRole('button', { name: /^Start/ }).click()
  await answerAll(page)

  // The files are released before the network returns, or the new attempt of the app would fail
  // like the first.
  await page.unroute(/\.(wasm|sqlite)/)
  await context.setOffline(false)
  await goOffline(page)
  await openApp(page)
  await page.getByRole('tab', { name: 'Cards' }).click()
  await expect(page.getByText('Flags').first()).toBeVisible()
})

test('a search goes on until all topics have arrived', async ({ page }) => {
  // A promise runs its function at once, so goOn has its real value before a request can wait for
  // it. One call then releases the requests that were held.
  let goOn = () => {}
  const held = new Promise<void>(resolve => {
    goOn = resolve
  })
  await page.route(/\.(wasm|sqlite)/, async route => {
    await held
    await route.continue()
  })
  await openApp(page)
  await page.getByRole('button', { name: 'Search' }).click()
  await page.getByRole('searchbox').fill('Flags')
  const list = page.locator('app-topic-list.column')
  await expect(list.getByRole('status', { name: 'Loading' })).toBeVisible()
  goOn()
  await expect(list.getByText('Flags').first()).toBeVisible()
})

test('a game that ended before its result could load still leads there @oldest', async ({
  page,
}) => {
  await page.route(/result-activity/, route => route.abort())
  await openApp(page)
  await page.getByRole('button', { name: /^Start/ }).click()
  await answerRight(page)
  await page.getByRole('button', { name: 'Back' }).click()
  const warning = toast(page, 'You are in off-line mode')
  await page.getByRole('button', { name: 'Ok', exact: true }).click()
  await warning
  // The practice has ended by now without its result being shown. "Continue" must lead there once
  // the file can be loaded, and not begin another game.
  await page.unroute(/result-activity/)
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect(page.getByRole('heading', { name: 'Practice result' })).toBeVisible()
})

/** Makes sure that the databases are needed before anything is shown, which isn't so on a new device. */
async function visitBefore(page: Page) {
  // A plain file of the same origin gives access to its storage without starting the app. A single
  // folder there is enough for the device not to count as new.
  await page.goto('/licences.md')
  await page.evaluate(async () => {
    await (await navigator.storage.getDirectory()).getDirectoryHandle('before', { create: true })
  })
}

test('a start that fails says why, and can be tried again', async ({ page }) => {
  await visitBefore(page)
  await page.route('**/*.wasm', route => route.abort())
  await page.goto('/')
  await expect(page.getByText('The app could not start.')).toBeVisible()
  await page.unroute('**/*.wasm')
  await page.getByRole('button', { name: 'Try Again' }).click()
  await expect(menuButton(page)).toBeVisible()
})

test('a start that takes too long says so, and still leads to the app', async ({ page }) => {
  await visitBefore(page)
  await page.clock.install()
  // The promise takes the first request for the engine as its value, which stays pending until the
  // test lets it continue.
  const asked = new Promise<Route>(resolve => page.route('**/*.wasm', resolve))
  await page.goto('/')
  const engine = await asked
  await page.clock.fastForward(20_000)
  await expect(page.getByText('The app could not start.')).toBeVisible()
  // The failure is already on the screen, yet the late file must still bring up the app and remove
  // the message with the cover.
  await engine.continue()
  await expect(page.locator('#cover')).toHaveCount(0)
  await expect(menuButton(page)).toBeVisible()
})

test('the built app has the files of the typesetter', async ({ request }) => {
  for (const file of ['startup', 'output/svg', 'font/svg', 'font/svg/dynamic/double-struck']) {
    const response = await request.get(`/mathjax/${file}.js`)
    // A server may answer an unknown path with a page of its own, so the type says more than the
    // fact of an answer.
    expect(response.headers()['content-type'], file).toContain('javascript')
  }
})

test('formulas are drawn as soon as the files that they need arrive @oldest', async ({
  browser,
}) => {
  const context = await browser.newContext({ serviceWorkers: 'block' })
  const page = await context.newPage()
  await openApp(page)
  // Puts a single formula in place of the whole page. It is a new element each time, so the files
  // that are still missing are asked for again.
  const show = (text: string) =>
    page.evaluate(text => {
      const formula = Object.assign(document.createElement('app-markup'), { text })
      document.body.replaceChildren(formula)
    }, text)
  const needed = ['formula-name', 'startup', 'core', 'input/tex', 'output/svg', 'double-struck']
  // The route reads this variable at each request, and the loop below assigns to it directly, so
  // one route can lose a different file in each round.
  let missing = ''
  const lost = new Set<string>()
  await page.route(/\/(formula-name|mathjax)\b/, route => {
    const isLost = route.request().url().includes(`/${missing}`)
    if (isLost) lost.add(missing)
    return isLost ? route.abort() : route.continue()
  })
  for (missing of needed) {
    await show('\\(\\mathbb{R}\\)')
    // What can't be drawn can be read.
    await expect(page.getByText('\\mathbb{R}')).toBeVisible()
  }
  // A set keeps the order in which its entries were added. Equality therefore shows that each file
  // was asked for and lost in its round, so none of the rounds passed without testing something.
  expect([...lost]).toEqual(needed)
  missing = 'none'
  await show('\\(\\mathbb{R}\\)')
  await expect(page.locator('mjx-container svg')).toBeVisible()

  // A single lost request isn't noticed.
  let asked = 0
  // The counter is 0 at the first request, which is aborted, and higher afterwards, so the second
  // attempt gets through.
  await page.route('**/cancel.js', route => (asked++ ? route.continue() : route.abort()))
  await show('\\(\\cancel{x}\\)')
  await expect(page.locator('math menclose')).toBeAttached()
  await context.close()
})
