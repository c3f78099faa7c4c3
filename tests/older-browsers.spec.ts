/*
 * Checks both ends of browser support: the app still works when newer functions are missing, and
 * it says so when its script can't even be parsed. Both cases are simulated in a current browser,
 * by deleting functions before the page's scripts run and by answering the request for the main
 * script with broken code.
 */
import { expect } from '@playwright/test'
import { openMenu, register } from './accounts'
import { answerRight, beginSingles, button, open, test, waitOutDoubleTap } from './app'

test('the app works in the oldest browsers that can store its data', async ({ page }) => {
  await page.addInitScript(() => {
    const missing: [object, string[]][] = [
      [Array.prototype, ['toSorted', 'toReversed', 'toSpliced', 'with']],
      [Element.prototype, ['checkVisibility']],
      [HTMLElement.prototype, ['popover', 'showPopover', 'hidePopover']],
      [AbortSignal, ['any']],
      [URL, ['canParse']],
      [Document.prototype, ['ariaNotify', 'startViewTransition']],
      [Promise, ['withResolvers']],
      [Object, ['groupBy']],
      [Map, ['groupBy']],
    ]
    // Static functions are removed from the constructor and methods from the prototype, which is
    // why the list names the owner of each.
    for (const [owner, names] of missing) {
      for (const name of names) delete (owner as Record<string, unknown>)[name]
    }
  })
  await open(page)
  await openMenu(page, /^Tutorial/)
  const tour = button(page, 'Show me around')
  // Turns the pages until the button appears, so their number doesn't matter. The pause keeps one
  // tap on "Next" from counting as a double tap with the one before.
  while (!(await tour.isVisible())) {
    await button(page, 'Next').tap()
    await waitOutDoubleTap(page)
  }
  await tour.tap()
  await button(page, 'Continue').tap()
  await expect(page.getByText('Three a day are enough')).toBeVisible()
  await button(page, 'Got it, thanks').tap()
  await waitOutDoubleTap(page)
  await button(page, 'Menu').tap()
  await button(page, 'Login').tap()
  // Its message shows above the panel, and the loading layer goes.
  await register(page, 'old-phone', 'Old Phone')
  await beginSingles(page)
  await answerRight(page)
  await expect(button(page, 'Continue').first()).toBeVisible()
})

test('a browser that can’t read the app’s script says that it is too old', async ({ page }) => {
  await page
    .context()
    .route(/assets\/index-.*\.js/, route =>
      route.fulfill({ contentType: 'text/javascript', body: 'const a = 1 ?!= 2' }),
    )
  const address = page.url()
  await page.evaluate(async () => {
    // A service worker or its caches could still deliver the real script, and the replacement
    // would never be asked for.
    for (const one of await navigator.serviceWorker.getRegistrations()) await one.unregister()
    for (const name of await caches.keys()) await caches.delete(name)
  })
  await page.goto(address)
  await expect(page.getByText('This browser is too old')).toBeVisible()
})
