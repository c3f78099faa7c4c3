/*
 * Drives the app in a browser and checks its home screen: the step it offers next, what it
 * remembers from one start to another, and how tabs, topic tree, search and own topics lead there
 * and back. Most tests tap at once, so they count on a page that already shows the app. Where a
 * test calls open() itself, an installed clock or an init script comes first, because it has to be
 * in place before the app's own code runs. The stored copy of home is examined by holding back
 * messages to workers until the window receives an `open` event, which a test sends once the
 * databases may answer.
 */
import { expect, type Locator, type Page } from '@playwright/test'
import { openMenu, register } from './accounts'
import {
  answerAll,
  answerRight,
  beginSingles,
  button,
  field,
  heading,
  leaveGame,
  open,
  serviceAddress,
  tapInTab,
  test,
} from './app'

/**
 * A string as name matches any part of the accessible name and ignores case, so the names passed
 * here must not occur in the name of another tab.
 */
const tab = (page: Page, name: string) => page.getByRole('tab', { name })

/** Returns all topics that the big button has offered since, however briefly. */
async function watchOffers(page: Page) {
  // A handle keeps the Set alive in the page, where it goes on filling while the test taps. Plain
  // evaluate() would hand over a copy of the first moment.
  const offers = await page.evaluateHandle(() => {
    const seen = new Set<string>()
    const look = () => {
      // document.querySelector doesn't look into shadow roots, so each one is entered by hand. The
      // optional steps cover frames in which home isn't drawn yet.
      const step = document.querySelector('app-home')?.shadowRoot?.querySelector('app-next-step')
      const name = step?.shadowRoot?.querySelector('button strong')?.textContent
      if (name) seen.add(name)
      // Looks once per frame, so an offer that is replaced after a single frame is still noted.
      // The loop ends only with the document.
      requestAnimationFrame(look)
    }
    look()
    return seen
  })
  // A Set doesn't cross from the page to the test as a list, hence the array. A topic that was
  // offered twice counts once.
  return () => offers.evaluate(seen => [...seen])
}

test('one tap begins to practise, and the next day goes on with the same topic', async ({
  page,
}) => {
  await tab(page, 'Cards').tap()
  await button(page, /^Start now Flags of Europe/).tap()
  await answerRight(page)
  await leaveGame(page)

  // Opening again must restore both the chosen tab and the topic that was begun, so the button
  // says Continue instead of Start now.
  await open(page)
  await expect(tab(page, 'Cards')).toHaveAttribute('aria-selected', 'true')
  await expect(button(page, /^Continue Flags of Europe/)).toBeVisible()
})

test('three full games make a day, and on a later one they ask what is due', async ({ page }) => {
  test.slow()
  const status = page.locator('app-result footer')
  const big = page.locator('app-next-step .big').first()
  // Months count from 0, so this is 10 March 2027 at 18:00. The clock is installed before open()
  // so that the app never sees the real date.
  await page.clock.install({ time: new Date(2027, 2, 10, 18) })
  // Otherwise a passage comes now and then, which is a game of its own.
  await page.addInitScript(() => {
    // Init scripts run again at each navigation, so the fixed value also holds after the second
    // open() below.
    Math.random = () => 0.5
  })
  await open(page)
  await button(page, /^Start now Animal champions/).tap()
  await answerAll(page, 10)
  // Watching begins on the result screen, before home is shown, or an offer that appears just for
  // a moment would be missed.
  const offers = await watchOffers(page)
  await button(page, 'Home').tap()
  // Accepts 10 to 19, so a few questions beyond the ten of the game do no harm.
  await expect(page.getByText(/You practiced 1\d questions today/).first()).toBeVisible()
  await expect(big).toBeVisible()
  // A single entry means that home didn't show an outdated topic first and then replace it.
  expect(await offers()).toHaveLength(1)
  await big.tap()
  await answerAll(page, 10)
  await button(page, 'Home').tap()
  await big.tap()
  await answerAll(page, 10)
  await expect(status).toContainText('Done for today')
  await button(page, 'Home').tap()
  await expect(page.getByRole('status').getByText('Done for today').first()).toBeVisible()
  // The day is done after the third game, yet home still offers a way to go on.
  await page.locator('app-next-step .more').first().tap()
  await answerRight(page)
  await leaveGame(page)

  // Moves the date three days on, to 13 March, without firing the timers in between. open() then
  // starts the app on the new day.
  await page.clock.setSystemTime(new Date(2027, 2, 13, 18))
  await open(page)
  const review = button(page, /questions need your review today/).first()
  const due = Number(/\d+/.exec(await review.innerText())![0])
  // The first run of digits in the label is the count. It must exceed ten, because the review game
  // below answers ten and some questions must still be due afterwards.
  expect(due).toBeGreaterThan(10)
  await expect(button(page, `Review calendar: ${due}`)).toBeVisible()
  await review.tap()
  const picture = 'its topic, also among those of others'
  await expect(page.locator('app-game'), picture).toHaveAttribute('style', /--topic-picture: ?url/)
  await answerAll(page, 10)
  await expect(page.locator('app-result .medal img:not(.crown)'), picture).toBeVisible()
  // Both forms are accepted, since the rest may be a single question: "1 question needs" or "12
  // questions need".
  await expect(status).toContainText(/\d+ questions? needs? your review today/)
  await button(page, 'Start now').tap()
  await answerAll(page, 10)
  // Going back from the result of the second review must end on home, not in the finished game.
  await page.goBack()
  await expect(big).toBeVisible()
})

/** From the next start on, the databases open only after an event. */
const holdDatabases = (page: Page) =>
  page.addInitScript(() => {
    // The original method is taken before it is replaced, so the held messages can still be sent
    // with it.
    const { postMessage } = Worker.prototype
    // Has to be a plain function, because `this` is the worker that the message is meant for. The
    // caller gets a promise it doesn't expect and goes on without waiting.
    Worker.prototype.postMessage = async function (this: Worker, ...args: [unknown]) {
      // Each message waits for the next `open` event after it was posted, so one event doesn't
      // release later messages. The tests therefore send the event again and again.
      await new Promise(resolve => window.addEventListener('open', resolve, { once: true }))
      postMessage.apply(this, args)
    }
  })

/** Lets the next start show a copy of the home screen until the databases open. Returns its big button. */
async function keepHome(page: Page) {
  await tab(page, 'Cards').tap()
  const begin = button(page, /^Start now Flags of Europe/)
  await expect(begin).toBeVisible()
  // Tabs count from 0, so 1 is Cards. Without this wait, a reload could come before the copy with
  // the chosen tab is stored, and would show an older home.
  await page.waitForFunction(() => localStorage.getItem('lastHome')?.includes('"selected":1'))
  // Takes effect at the next navigation only. The page that is open now still reaches its
  // databases.
  await holdDatabases(page)
  return begin
}

test('home shows before the databases open, and follows a tap once they are', async ({ page }) => {
  const begin = await keepHome(page)
  await page.reload()
  // The databases are still held back here, so the tap falls on the stored copy and has to be
  // remembered until they open.
  await begin.tap()
  await expect(page.getByRole('dialog', { name: 'Loading' })).toBeVisible()
  await page.evaluate(() => {
    // The event is repeated because the app posts further messages after the first answer, and
    // each of them waits for an event of its own.
    setInterval(() => window.dispatchEvent(new Event('open')), 10)
  })
  await answerRight(page)

  // The stored copy of the home screen is outdated after a game that was interrupted.
  expect(await page.evaluate(() => localStorage.getItem('lastHome'))).toBeNull()
})

test('a tap on home counts also if the start takes longer than the app expects', async ({
  page,
}) => {
  // The page is opened again after this, so that the app's timers are made with the replaced
  // clock.
  await page.clock.install()
  await open(page)
  const begin = await keepHome(page)
  await page.reload()
  await expect(begin).toBeVisible()
  // Ten seconds pass without a tap, then ten more with a tap waiting. The failure is told only in
  // the second case, and the tap must survive it.
  await page.clock.fastForward(10_000)
  await begin.tap()
  const loading = page.getByRole('dialog', { name: 'Loading' })
  await expect(loading).toBeVisible()
  await page.clock.fastForward(10_000)
  await expect(page.getByText('The app could not start.')).toBeVisible()
  await expect(loading).toBeHidden()
  await page.evaluate(() => {
    // An installed clock goes on running between the jumps, so this interval ticks although the
    // timers of the page are replaced.
    setInterval(() => window.dispatchEvent(new Event('open')), 10)
  })
  await answerRight(page)
})

test('own topics show before the databases open, and no login', async ({ page }) => {
  await tab(page, 'My Data').tap()
  await register(page, 'early-owner')
  await button(page, 'Create a new topic').tap()
  await page.getByLabel('Name of the topic').fill('Zebras')
  await page.keyboard.press('Enter')
  await button(page, 'Back').tap()
  // The reload must not come before the new topic is in the stored copy.
  await page.waitForFunction(() => localStorage.getItem('lastHome')?.includes('Zebras'))
  await holdDatabases(page)
  await page.reload()
  // No `open` event is sent in this test, so the topic can be seen only because home is drawn
  // before the databases answer.
  await expect(button(page, /^Zebras/)).toBeVisible()
  await expect(page.getByText('You must log in')).toHaveCount(0)
})

test('an app that stayed open shows the new day, also to who never left it', async ({ page }) => {
  const setHidden = (hidden: boolean) =>
    page.evaluate(hidden => {
      // Puts an own property on the document, which hides the inherited getter. It must be
      // configurable, or the second call would throw when it defines the property again.
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, hidden)
  const comeBackOn = async (date: number) => {
    // The date changes while the page counts as hidden, so the app meets the new day only at the
    // event that makes it visible again.
    await setHidden(true)
    await page.clock.setFixedTime(new Date(2027, 2, date, 18))
    await setHidden(false)
  }
  const practised = page.getByText('You practiced 1 question today').first()
  await page.clock.setFixedTime(new Date(2027, 2, 10, 18))
  await beginSingles(page)
  await answerRight(page)
  await leaveGame(page)
  await button(page, 'Home').tap()
  await expect(practised).toBeVisible()
  await comeBackOn(11)
  await expect(practised).toBeHidden()

  // One minute past midnight, and this time without hiding the page: the calendar must find the
  // new day by itself. The question of 10 March is due by now.
  await page.clock.setFixedTime(new Date(2027, 2, 13, 0, 1))
  await button(page, 'Review calendar: 1').tap()
  await expect(page.getByText('1 question needs your review today').last()).toBeVisible()
  const today = page.locator('[aria-current=date]')
  await expect(today).toHaveText(/^\s*13/)
  await comeBackOn(14)
  await expect(today).toHaveText(/^\s*14/)
})

test('on a laptop, the tabs stand at the side, and the next step beside the topics', async ({
  page,
}) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  const boxOf = async (target: Locator) => (await target.boundingBox())!
  const [next, topic, cards] = [
    page.locator('app-next-step').first(),
    button(page, /^Geography/),
    tab(page, 'Cards'),
  ]
  // Boxes are measured once and without retries, and boundingBox() gives null for what isn't
  // visible, so the layout must be there first.
  await expect(topic).toBeVisible()
  const [strip, poster, tile] = [await boxOf(cards), await boxOf(next), await boxOf(topic)]
  // The right edge of the tab must not pass the left edge of the next step, and that one's right
  // edge not the left of the topic.
  expect(strip.x + strip.width).toBeLessThanOrEqual(poster.x)
  expect(poster.x + poster.width).toBeLessThanOrEqual(tile.x)
  await tab(page, 'Practice').focus()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect(button(page, /^Flags/).first()).toBeInViewport()
  await expect(cards).toHaveAttribute('aria-selected', 'true')
})

test('the way back through the tree leads to where each list was', async ({ page }) => {
  // On a small screen the list is likely to scroll. If all of it fitted, the check after Back
  // would say nothing about the restored place.
  await page.setViewportSize({ width: 320, height: 568 })
  const history = button(page, /^History/)
  await tapInTab(history)
  await expect(heading(page, 'History')).toBeVisible()
  await button(page, 'Back').tap()
  await expect(history).toBeInViewport()

  await tapInTab(button(page, /^Geography/))
  await button(page, /^Capitals/).tap()
  await expect(heading(page, 'Capitals')).toBeVisible()
  // The Back button was used above. The browser's own way back must climb the tree in the same
  // steps.
  await page.goBack()
  await expect(heading(page, 'Geography')).toBeVisible()
  await page.goBack()
  await expect(tab(page, 'Practice')).toBeVisible()
})

test('a text to speak is chosen from a list, and leads back to it', async ({ page }) => {
  await tab(page, 'English').tap()
  await tapInTab(button(page, /^Speaking/))
  await expect(button(page, 'Create Speaking')).toBeVisible()
  await button(page, /^Read aloud/).tap()
  await page.getByRole('button', { name: /^Hello, my name is Linh/ }).tap()
  await expect(page.getByRole('main')).toContainText('37 Words')
  await button(page, 'Continue').tap()
  await expect(button(page, 'Start')).toBeVisible()
})

test('the search finds topics of all tabs, and back ends it', async ({ page }) => {
  await button(page, 'Search').tap()
  const words = page.getByRole('searchbox')
  await words.fill('flags asia')
  // The name includes the path to the topic, which shows that the search reaches into Cards while
  // Practice is the selected tab.
  const found = button(page, /Cards › Flags Flags of Asia/)
  await expect(found).toBeVisible()
  await expect(page.locator('app-topic-item')).toHaveCount(1)
  await button(page, /^See all/).tap()
  await expect(heading(page, 'Flags of Asia')).toBeVisible()
  await page.goBack()
  await expect(found, 'the search is still there').toBeVisible()
  await expect(words).toHaveValue('flags asia')
  // New words add no step to the history, so a single goBack() below leaves the search.
  await words.fill('nothing like it')
  await expect(page.getByText('No data found')).toBeVisible()
  await page.goBack()
  await expect(words).toBeHidden()
  await expect(tab(page, 'Practice')).toBeVisible()
})

test('own topics need an account, and are there again after a restart', async ({ page }) => {
  await tab(page, 'My Data').tap()
  await expect(page.locator('app-login')).toContainText('You must log in to use this feature')
  await page.goBack()
  await expect(tab(page, 'Practice')).toHaveAttribute('aria-selected', 'true')
  await expect(button(page, 'Register')).toHaveCount(0)

  await tab(page, 'My Data').tap()
  await register(page, 'thu-ha', 'Thu Ha')
  await expect(tab(page, 'My Data')).toHaveAttribute('aria-selected', 'true')
  await button(page, 'Create a new topic').tap()
  await expect(button(page, 'Save')).toBeDisabled()
  await page.getByLabel('Name of the topic').fill('Trip to Lisbon')
  await page.keyboard.press('Enter')
  await expect(heading(page, 'Trip to Lisbon')).toBeVisible()
  await button(page, 'Add card').last().tap()
  // The characters < and & must come out as typed in the list, not be read as markup.
  await field(page, 'Question').fill('1 < 2 & thank you')
  await button(page, 'Save').tap()
  // A card without an answer is refused and the editor stays open, so the next line can fill the
  // gap.
  await expect(page.getByText('Please enter a correct answer')).toBeVisible()
  await field(page, 'Answer').fill('obrigado')
  await button(page, 'Save').tap()
  // The next card is typed while the first is being saved.
  await field(page, 'Question').fill('bread')
  await field(page, 'Answer').fill('pão')
  await button(page, 'Save').tap()
  // The empty field shows that the editor has moved on to a fresh card. Going back earlier could
  // meet one that is still being saved.
  await expect(field(page, 'Question')).toHaveValue('')
  await button(page, 'Back').last().tap()
  // A list of patterns checks number and order too: exactly two rows, the newer card first.
  await expect(page.locator('app-question-row')).toHaveText([/bread/, /1 < 2 & thank you/])
  await expect(button(page, 'Start')).toBeVisible()

  await open(page)
  await expect(tab(page, 'My Data')).toHaveAttribute('aria-selected', 'true')
  await expect(button(page, /^Trip to Lisbon/)).toBeVisible()
})

test('a second device says that the progress still arrives, until it has', async ({
  page,
  browser,
}) => {
  // Otherwise the first question comes now and then from another topic, which has filled up the game.
  await page.addInitScript(() => {
    Math.random = () => 0.5
  })
  await open(page)
  await openMenu(page, 'Login')
  await register(page, 'on-two-phones')
  await button(page, /^Start now Animal champions/).tap()
  await answerRight(page)
  await leaveGame(page)

  // A context of its own shares no storage with the first page, so it acts as another device.
  // Without hasTouch, tap() would throw.
  const context = await browser.newContext({
    hasTouch: true,
    viewport: { width: 390, height: 844 },
  })
  const second = await context.newPage()
  // The route reads this variable at each request, so changing it later mends the connection
  // without a new route. Only requests that name getCardsProgress fail, and the login goes
  // through.
  let isBroken = true
  await context.route('**/dataservice', route =>
    isBroken && route.request().postData()?.includes('getCardsProgress')
      ? route.abort()
      : route.continue(),
  )
  await open(second, serviceAddress())
  const next = button(second, /^(Start now|Continue) Animal champions/)
  await expect(next).toBeVisible()
  await openMenu(second, 'Login')
  await second.getByLabel('Account', { exact: true }).fill('on-two-phones')
  await second.getByLabel('Password', { exact: true }).fill('secret1')
  await button(second, 'Login').tap()
  const arriving = second.getByText('Loading your personal data').first()
  await expect(arriving).toBeVisible()
  await expect(second.locator('app-login')).toHaveCount(0)
  // Without the progress, an offer or a level would be wrong for this learner, so both stay away
  // until it is there.
  await expect(next).toBeHidden()
  await expect(second.getByText(/Levels/).first()).toBeHidden()
  // Nothing is tapped from here on, so the app has to ask for the progress again by itself.
  isBroken = false
  await expect(button(second, /^Continue Animal champions/)).toBeVisible()
  await expect(arriving).toBeHidden()
  // The test made this context itself, so it also closes it. The fixture looks after the first
  // page only.
  await context.close()
})
