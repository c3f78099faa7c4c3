import { type BrowserContext, chromium, expect, type Page, test } from '@playwright/test'

// Runs pages from source, so that the tests can access the app's own storage modules.

/** An empty page with the app's origin. */
async function blankPage(from: { newPage(): Promise<Page> }, baseURL = '') {
  const page = await from.newPage()
  await page.route('**/blank', route =>
    route.fulfill({ contentType: 'text/html', body: '<title>Blank</title>' }),
  )
  await page.goto(`${baseURL}/blank`)
  return page
}

/** Opens the databases. Returns the error or their content. */
const look = (page: Page) =>
  page.evaluate(async () => {
    const { openDatabases } = await import('../src/storage/testing/open-databases.ts')
    const { Card, Topic } = await import('../shared/records')
    try {
      const { learner, content } = await openDatabases()
      const topics = await content.store(Topic).load()
      const cards = await learner.store(Card).load()
      return { topics: topics.length, cards: cards.map(card => card.frontText) }
    } catch (error) {
      return { problem: (error as { problem?: string }).problem ?? String(error) }
    }
  })

/**
 * Opens the databases and saves a card, after removing some columns from the table, as in an older
 * version.
 */
const save = (page: Page, frontText: string, missingColumns: string[] = []) =>
  page.evaluate(
    async ([frontText, columns]) => {
      const { openDatabases } = await import('../src/storage/testing/open-databases.ts')
      const { Card } = await import('../shared/records')
      const { learner } = await openDatabases()
      await learner.store(Card).save([Card.create({ id: '1', frontText })])
      const changes = columns.map(column => `ALTER TABLE Card DROP COLUMN ${column}`)
      // The app skips the check of the tables if the database is marked as up to date.
      if (changes.length) changes.push('PRAGMA application_id = 0')
      await learner.write(changes.map(sql => ({ sql, values: [] })))
    },
    [frontText, missingColumns] as const,
  )

test('what was saved outlives the browser, also in a table of an earlier version @oldest', async ({
  baseURL,
  launchOptions,
}, testInfo) => {
  const profile = testInfo.outputPath('profile')
  const start = () => chromium.launchPersistentContext(profile, launchOptions)
  const first = await start()
  await save(await blankPage(first, baseURL), 'kept', ['gameTypes', 'childIds', 'code'])
  await first.close()

  const second = await start()
  expect(await look(await blankPage(second, baseURL))).toMatchObject({ cards: ['kept'] })
  await second.close()
})

test('the window that was opened last has the databases, and the others go on after it @oldest', async ({
  context,
}) => {
  const first = await blankPage(context)
  await save(first, 'of the first')
  const second = await blankPage(context)
  expect(await look(second)).toMatchObject({ cards: ['of the first'] })
  await save(second, 'of the second')
  const third = await context.newPage()
  await third.goto('/')
  await expect(third.locator('#cover')).toHaveCount(0)
  await third.close()
  expect(await look(first)).toMatchObject({ cards: ['of the second'] })
})

/** Runs a script in the worker before its own. */
const prepareWorker = (context: BrowserContext, script: string) =>
  context.route(/\/storage\/worker\.ts/, async route => {
    const response = await route.fetch()
    await route.fulfill({ response, body: `${script}\n${await response.text()}` })
  })

test('a device that is busy for seconds doesn’t take its own lock for that of another tab @oldest', async ({
  context,
}) => {
  const page = await blankPage(context)
  await prepareWorker(
    context,
    `const { request } = LockManager.prototype
    LockManager.prototype.request = function (...args) {
      const lock = request.apply(this, args)
      for (const start = Date.now(); Date.now() < start + 2500; );
      return lock
    }`,
  )
  expect(await look(page)).toMatchObject({ cards: [] })
})

test('a browser that refuses to store anything also refuses to let windows talk, and still works', async ({
  context,
}) => {
  const page = await blankPage(context)
  await prepareWorker(
    context,
    `const refuse = () => { throw new DOMException('The operation is insecure.', 'SecurityError') }
    self.BroadcastChannel = class { constructor() { refuse() } }
    StorageManager.prototype.getDirectory = LockManager.prototype.request = async () => refuse()`,
  )
  expect(await look(page)).toMatchObject({ cards: [] })
})

test('files that a closed page still has for seconds don’t look like another tab, or like a fault in Safari', async ({
  context,
}) => {
  const page = await blankPage(context)
  await save(page, 'kept')
  await prepareWorker(
    context,
    `const { createSyncAccessHandle: open } = FileSystemFileHandle.prototype
    let tries = 0
    FileSystemFileHandle.prototype.createSyncAccessHandle = function () {
      const name = ++tries % 2 ? 'InvalidStateError' : 'NoModificationAllowedError'
      return open.call(this).catch(() => { throw new DOMException('', name) })
    }`,
  )
  await page.reload()
  await page.evaluate(async () => {
    const hold = async () => {
      const files: { close(): void }[] = []
      const open = async (folder: FileSystemDirectoryHandle) => {
        for await (const entry of folder.values()) {
          if (entry instanceof FileSystemDirectoryHandle) await open(entry)
          // @ts-expect-error: only workers have this.
          else files.push(await entry.createSyncAccessHandle())
        }
      }
      await open(await navigator.storage.getDirectory())
      postMessage('open')
      // Until the app has had the lock for three seconds.
      while (!(await navigator.locks.query()).held?.length) {
        await new Promise(resolve => setTimeout(resolve, 50))
      }
      await new Promise(resolve => setTimeout(resolve, 3000))
      for (const file of files) file.close()
    }
    const script = new Blob([`(${hold})()`], { type: 'text/javascript' })
    const worker = new Worker(URL.createObjectURL(script))
    await new Promise(resolve => worker.addEventListener('message', resolve))
  })
  expect(await look(page)).toMatchObject({ cards: ['kept'] })
})

test('a page that the browser keeps for the way back leaves its databases, although Safari stops it at once', async ({
  context,
}) => {
  await prepareWorker(
    context,
    `self.BroadcastChannel = class { postMessage() {} }
    addEventListener('message', ({ data }) => {
      if (data.isVisible === false) self.setTimeout = () => 0
    })`,
  )
  const first = await blankPage(context)
  await save(first, 'kept')
  await first.evaluate(() => void dispatchEvent(new Event('pagehide')))
  expect(await look(await blankPage(context))).toMatchObject({ cards: ['kept'] })
})

test('the folder is listed again and again, since private windows forget what nobody lists', async ({
  context,
}) => {
  const page = await blankPage(context)
  await prepareWorker(
    context,
    `const { setInterval: repeat } = self
    self.setInterval = (run, ms) => repeat(run, ms / 1000)
    const { keys } = FileSystemDirectoryHandle.prototype
    FileSystemDirectoryHandle.prototype.keys = function () {
      new BroadcastChannel('listed').postMessage('')
      return keys.call(this)
    }`,
  )
  const listed = page.evaluate(
    () =>
      new Promise<void>(resolve => {
        let times = 0
        new BroadcastChannel('listed').onmessage = () => ++times === 3 && resolve()
      }),
  )
  await save(page, 'kept')
  await listed
})

test('new content replaces the old one and leaves the learner’s own @oldest', async ({
  context,
}) => {
  const manifest = '**/content/manifest.json'
  await context.route(manifest, route => route.abort())
  const page = await blankPage(context)
  expect(await look(page), 'nothing to study yet').toEqual({ problem: 'content' })

  await context.unroute(manifest)
  await page.reload()
  await save(page, 'kept')
  await page.reload()
  const before = await look(page)
  expect(before).toMatchObject({ topics: expect.any(Number), cards: ['kept'] })
  expect(before.topics).toBeGreaterThan(0)

  let fetched = 0
  await context.route(manifest, async route => {
    const response = await route.fetch()
    const { databases } = await response.json()
    for (const database of databases) database.version += '-next'
    await route.fulfill({ response, json: { databases } })
  })
  await context.route('**/content/*-next', route => {
    fetched++
    return route.continue()
  })
  await page.reload()
  expect(await look(page)).toEqual(before)
  await expect.poll(() => fetched, { message: 'it comes behind the old one' }).toBe(1)
  await page.reload()
  expect(await look(page)).toEqual(before)

  await context.unroute(manifest)
  await context.route(manifest, route => route.abort())
  await page.reload()
  expect(await look(page), 'without a network').toEqual(before)
})

test('a list of databases from before an update is asked for again', async ({ context }) => {
  const page = await blankPage(context)
  let asked = 0
  await context.route('**/content/manifest.json', async route => {
    const response = await route.fetch()
    const { databases } = await response.json()
    if (!asked++) for (const database of databases) database.size += 4096
    await route.fulfill({ response, json: { databases } })
  })
  const opened = await page.evaluate(async () => {
    const { beginOpening } = await import('../src/storage/open.ts')
    const { open } = beginOpening()
    const tries: string[] = []
    for (let left = 2; left > 0; left--) {
      await open('content').then(
        () => tries.push('open'),
        error => tries.push(error.problem),
      )
    }
    return tries
  })
  expect(opened).toEqual(['content', 'open'])
})

test('content arrives however many editions there are at one address', async ({ context }) => {
  const page = await blankPage(context)
  let edition = 0
  await context.route('**/packed/databases.ts*', async route => {
    const response = await route.fetch()
    const body = (await response.text()).replaceAll('_1.1.6.sqlite', `_${edition}.sqlite`)
    await route.fulfill({ response, body })
  })
  await context.route('**/content/manifest.json', async route => {
    const response = await route.fetch()
    const text = (await response.text()).replaceAll('_1.1.6.sqlite', `_${edition}.sqlite`)
    await route.fulfill({ response, body: text })
  })
  await context.route(/\/content\/\w+_\d+\.sqlite/, async route => {
    const url = route
      .request()
      .url()
      .replace(/_\d+\.sqlite/, '_1.1.6.sqlite')
    await route.fulfill({ response: await route.fetch({ url }) })
  })
  for (; edition < 8; edition++) {
    await page.reload()
    expect(await look(page), `edition ${edition}`).toMatchObject({ cards: [] })
  }
})
