/*
 * Runs the service worker in a real browser through installs, updates, interruptions and reloads
 * without a network, against a small server whose state the tests change as they go. A test calls
 * `serve`, opens the page and calls `install`, then changes `version`, `isAway` or a hook on the
 * returned object. The page's title tells which version's script has run, and the text of
 * `/picture` which picture was answered. The hooks `pageSent` and `scriptSent` run while a request
 * waits, so a test can act in the middle of an installation.
 */
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, type Page, test } from '@playwright/test'
import { hashOf } from '../scripts/offline'

const worker = readFileSync('scripts/service-worker.js', 'utf8')
const beforeApp = readFileSync('scripts/before-app.js', 'utf8')
const cover = '<section id="cover"><progress></progress><a href=".">Try again</a></section>'

/** Serves a page with one script and one picture, which are different in each version. */
async function serve() {
  // The request handler reads this object anew for each request, so what a test assigns counts
  // from the next request on.
  const site = {
    version: 1,
    isAway: false,
    /** What a proxy makes of the pictures. */
    altered: (picture: string) => picture,
    picturesSent: 0,
    /** At the end of the worker. */
    comment: '',
    address: '',
    // Awaited before the page's body is built, so a version set in here is the one that is
    // answered.
    pageSent: async () => {},
    /** Resolves to false if the script isn't there. */
    scriptSent: async (): Promise<unknown> => undefined,
  }
  const files: Record<string, () => [type: string, body: string]> = {
    '/': () => [
      'text/html',
      `<script>${beforeApp}</script>${cover}<script type="module" src="/assets/${site.version}.js"></script>`,
    ],
    '/picture'() {
      site.picturesSent++
      return ['text/plain', site.altered(`picture ${site.version}`)]
    },
    '/service-worker.js'() {
      // The hash is that of the unaltered picture. With `altered` set, what arrives no longer
      // matches the list: `small picture 1` against the hash of `picture 1`.
      const { version } = site
      const first = [`/?${version}`, `/assets/${version}.js`]
      const list = JSON.stringify({ first, later: [`/picture?${hashOf(`picture ${version}`)}`] })
      const script = worker.replace('__VERSION__', `v${version}`).replace('__FILES__', list)
      return ['text/javascript', script + site.comment]
    },
  }
  const server = createServer(async ({ headers, socket, url = '' }, response) => {
    if (site.isAway) return socket.destroy()
    // Calls of `fetch` send `empty` here, while opening the page sends `document`. So the hook
    // doesn't run when a test opens or reloads the page.
    if (url === '/' && headers['sec-fetch-dest'] === 'empty') await site.pageSent()
    // Scripts of earlier versions stay.
    const script = /^\/assets\/(\d)\.js$/.exec(url)?.[1]
    // Only `false` refuses the script. The default hook gives undefined, which lets it through.
    if (script && (await site.scriptSent()) === false) return response.writeHead(404).end()
    const [type, body] = script
      ? ['text/javascript', `document.title = 'Version ${script}'; document.links[0].remove()`]
      : (files[url]?.() ?? [])
    if (!type) return response.writeHead(404).end()
    response.writeHead(200, { 'Content-Type': type, 'Cache-Control': 'no-cache' }).end(body)
  })
  // Port 0 takes any free port. Each test thus has an origin of its own, with its own caches and
  // worker.
  await new Promise<void>(resolve => server.listen(0, resolve))
  site.address = `http://localhost:${(server.address() as AddressInfo).port}`
  // This adds `close` to the same object that the handlers read. A copy would cut the tests off
  // from the server.
  return Object.assign(site, { close: () => server.close() })
}

/** Waits until the published version is installed, or can't be. */
const install = (page: Page) =>
  page.evaluate(async () => {
    const { serviceWorker } = navigator
    const registration = await serviceWorker.register('/service-worker.js')
    // A failed update rejects, but the result is read from the worker's state below.
    await registration.update().catch(() => {})
    // The newest worker comes first. If nothing has changed there is just the active one, and the
    // loop ends at once or when its activation does.
    const next = registration.installing ?? registration.waiting ?? registration.active!
    while (!/^(activated|redundant)$/.test(next.state)) {
      await new Promise(resolve => next.addEventListener('statechange', resolve, { once: true }))
    }
    return next.state
  })

test('after an update, pictures are still there without a network', async ({ page }) => {
  const site = await serve()
  await page.goto(site.address)
  expect(await install(page)).toBe('activated')
  // The test doesn't ask for the picture again until the network is gone, so the text expected at
  // the end is still that of version 1.
  const picture = () => page.evaluate(async () => (await fetch('/picture')).text())
  expect(await picture()).toBe('picture 1')

  site.version = 2
  expect(await install(page)).toBe('activated')
  site.isAway = true
  await page.reload()
  await expect(page).toHaveTitle('Version 2')
  expect(await picture()).toBe('picture 1')
  site.close()
})

test('a version that is replaced while it is being installed leaves the one before', async ({
  page,
}) => {
  const site = await serve()
  await page.goto(site.address)
  expect(await install(page)).toBe('activated')

  site.version = 2
  // Runs when the worker of version 2 fetches the page. That worker then gets a page that names
  // `/assets/3.js`, while its own list has `/assets/2.js`.
  site.pageSent = async () => {
    site.version = 3
  }
  await install(page)
  site.isAway = true
  await page.reload()
  await expect(page).toHaveTitle('Version 1')

  // The hook is still set, but now sets 3 to 3, so this installation finds files that belong
  // together.
  site.isAway = false
  expect(await install(page)).toBe('activated')
  site.isAway = true
  await page.reload()
  await expect(page).toHaveTitle('Version 3')
  site.close()
})

test('a picture of a newer version is not taken for that of an earlier one', async ({ page }) => {
  const site = await serve()
  await page.goto(site.address)
  expect(await install(page)).toBe('activated')
  await page.reload()

  // Nothing is installed here: the server has picture 2, while the active worker still lists the
  // hash of picture 1.
  site.version = 2
  const picture = () => page.evaluate(async () => (await fetch('/picture')).text())
  expect(await picture()).toBe('picture 2')

  // The first version is published again.
  site.version = 1
  // An outdated answer may come first, but it must not stay.
  await expect.poll(picture).toBe('picture 1')
  site.close()
})

test('pictures that a proxy has compressed are loaded once, and are there without a network', async ({
  page,
}) => {
  const site = await serve()
  site.altered = picture => `small ${picture}`
  await page.goto(site.address)
  expect(await install(page)).toBe('activated')
  // The list names the picture with its hash as a query, so the search leaves the query out.
  const kept = () =>
    page.evaluate(async () => !!(await caches.match('/picture', { ignoreSearch: true })))
  const start = () =>
    page.evaluate(async () =>
      (await navigator.serviceWorker.ready).active!.postMessage('keep the rest'),
    )
  await start()
  await expect.poll(kept).toBe(true)
  await start()
  // That no second request comes can't be polled for, so the test gives one time to arrive before
  // it counts.
  await page.waitForTimeout(500)
  expect(site.picturesSent).toBe(1)

  site.isAway = true
  await page.reload()
  expect(await page.evaluate(async () => (await fetch('/picture')).text())).toBe('small picture 1')
  site.close()
})

test('an interrupted installation leaves nothing behind', async ({ page, context }) => {
  const site = await serve()
  await page.goto(site.address)
  expect(await install(page)).toBe('activated')

  site.version = 2
  // The hook runs when the script of version 2 is requested, which is after its installation has
  // begun and before it can be complete.
  const stopped = new Promise<void>(resolve => {
    site.scriptSent = async () => {
      const debug = await context.newCDPSession(page)
      await debug.send('ServiceWorker.enable')
      await debug.send('ServiceWorker.stopAllWorkers')
      resolve()
    }
  })
  const interrupted = install(page)
  await stopped
  expect(await interrupted).toBe('redundant')
  const versions = () => page.evaluate(() => caches.keys())
  // The stopped worker could not tidy up, so its cache is still there. The next installation that
  // succeeds has to remove it, and keep that of version 1.
  expect(await versions()).toEqual(['app-v1', 'app-v2'])

  site.version = 3
  // Without this, the hook would stop the installation of version 3 as well.
  site.scriptSent = async () => {}
  expect(await install(page)).toBe('activated')
  expect(await versions()).toEqual(['app-v1', 'app-v3'])
  site.close()
})

test('a full device keeps its version when only the worker has changed', async ({
  page,
  context,
}) => {
  const site = await serve()
  await page.goto(site.address)
  expect(await install(page)).toBe('activated')
  const devTools = await context.newCDPSession(page)
  const { origin } = new URL(site.address)
  // The limit, in bytes, is set after version 1 has been stored, so it affects just what the
  // changed worker writes.
  await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1000 })
  // The worker's bytes differ now, so the browser installs it anew, but its version and list of
  // files are the same.
  site.comment = '// Changed'
  expect(await install(page)).toBe('activated')
  site.isAway = true
  await page.reload()
  await expect(page).toHaveTitle('Version 1')
  site.close()
})

for (const [fate, answer] of [
  ['is refused', Promise.resolve(false)],
  ['never arrives', new Promise(() => {})],
] as const) {
  test(`a page whose script ${fate} while a new version takes over is loaded again`, async ({
    page,
  }) => {
    const site = await serve()
    await page.goto(site.address)
    expect(await install(page)).toBe('activated')
    // The worker stays active but has lost its files, as if a newer version had removed them under
    // an open page.
    await page.evaluate(() => caches.delete('app-v1'))

    // The page's own timers wait until the test wakes them.
    await page.addInitScript(() => {
      Object.assign(window, { setTimeout: (run: () => void) => addEventListener('wake', run) })
    })
    site.version = 2
    // Works once: the first request for a script publishes version 3 and gets the bad answer, and
    // the requests after it are answered as usual.
    site.scriptSent = () => {
      site.version = 3
      site.scriptSent = async () => {}
      return answer
    }
    // A script that never arrives would also hold up the load event, which `goto` waits for by
    // default.
    await page.goto(site.address, { waitUntil: 'commit' })
    await expect.poll(() => site.version).toBe(3)
    if (fate === 'never arrives') {
      // The cover comes after the inline script in the page, so once it shows, that script has
      // run. An earlier event could be missed by a timer that isn't set yet.
      await page.locator('#cover').waitFor()
      await page.evaluate(() => dispatchEvent(new Event('wake')))
    }
    await expect(page).toHaveTitle('Version 3')
    site.close()
  })
}
