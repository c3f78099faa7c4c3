// Takes the pictures for the tutorial and the README from the running app, so that they are up to date.
import { chromium } from '@playwright/test'
import { startServer } from '../server/http/server'
import { openMenu } from '../tests/accounts'
import { answerAll, answerRight, answerWrong, button } from '../tests/app'
import { findBrowser } from './browser'

const size = { width: 390, height: 844 }
/**
 * Port 0 lets the system choose a free port, so the pages below take theirs from `server.address`.
 */
const server = await startServer({ port: 0, database: ':memory:' })
const browser = await chromium.launch({ executablePath: findBrowser() })
const context = await browser.newContext({
  viewport: size,
  hasTouch: true,
  reducedMotion: 'reduce',
})
// Runs before the scripts of each page in this context, so the app finds the entry at its very
// first start.
await context.addInitScript(() => localStorage.setItem('show_tutorial_new-tutorial', 'seen'))
const page = await context.newPage()

/** Waits until toasts have disappeared and pictures have loaded. */
const settle = () => page.waitForTimeout(3500)

/**
 * The number only names the file. The steps are taken in the order in which the app reaches their
 * screens: 1, 3, 4, 2, 7, 5, 6.
 */
async function takeStep(step: number) {
  await settle()
  const path = `public/images/tutorials/t${step}.jpg`
  await page.screenshot({ path, type: 'jpeg', quality: 72 })
}

/** Returns a data address with the screenshot. */
async function take() {
  await settle()
  return `data:image/png;base64,${(await page.screenshot()).toString('base64')}`
}

// These functions share one page, and each begins on the screen where the one before has ended, so
// their order matters. The browser and the server are closed even if a button isn't found.
try {
  await page.goto(server.address)
  await page.locator('#cover').waitFor({ state: 'detached' })
  const result = await practise()
  const home = await take()
  await takeStep(1)
  const question = await takeGame()
  await takeOthers()
  await putTogether([home, question, result])
} finally {
  await browser.close()
  await server.close()
}

/** Answers some questions, so that the screens have content. */
async function practise() {
  await button(page, /^Start now/)
    .first()
    .tap()
  await answerAll(page)
  const praise = page.locator('app-level-popup')
  // Waiting only for `detached` would end at once if the popup hadn't appeared yet, and it could
  // then cover the result.
  await praise.waitFor({ state: 'attached' })
  await praise.waitFor({ state: 'detached' })
  const result = await take()
  await button(page, 'Home').tap()
  return result
}

async function takeGame() {
  await button(page, /^Continue/)
    .first()
    .tap()
  await answerWrong(page)
  await button(page, 'Continue').tap()
  await answerRight(page)
  await takeStep(3)
  // The same screen as step 3, but returned for the combined picture instead of written to a file.
  const question = await take()
  await button(page, 'Settings').tap()
  await takeStep(4)
  await page.goBack()
  await settle()
  await page.goBack()
  await button(page, 'Ok').tap()
  return question
}

async function takeOthers() {
  await button(page, 'Detail').tap()
  await takeStep(2)
  await button(page, 'Study').tap()
  await takeStep(7)
  await page.goBack()
  await button(page, 'Ok').tap()
  await page.goto(server.address)
  await button(page, /^Review calendar/).tap()
  await takeStep(5)
  await button(page, 'Back').tap()
  await openMenu(page, 'Statistics')
  await takeStep(6)
}

/** Combines three screenshots side by side. */
async function putTogether(screens: readonly string[]) {
  // Three screens of 390 pixels take 1170 of the 1260, which leaves four gaps of 22.5. The height
  // leaves 18 above and below 844. This page comes from the browser itself, so the context's
  // viewport doesn't apply to it.
  const sheet = await browser.newPage({ viewport: { width: 1260, height: 880 } })
  const look = 'width: 390px; border-radius: 12px; box-shadow: 0 2px 12px #13173122'
  const pictures = screens.map(address => `<img style="${look}" src="${address}">`)
  await sheet.setContent(`<body style="display: flex; justify-content: space-evenly;
    align-items: center; height: 100vh; margin: 0; background: #e8ebf1">${pictures.join('')}`)
  await sheet.screenshot({ path: 'docs/screens.png' })
}
