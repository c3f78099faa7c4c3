// Opens the app as a learner does, in pages of their own, and tells the server (`updates.ts`) what they show. Its own
// address is another one, so that the app's service worker has no other pages.
const longestMs = 120_000

const pause = ms => new Promise(resolve => setTimeout(resolve, ms))
const tell = async path => (await fetch(path, { method: 'POST' })).text()

/** Opens the app. Returns its version once it has started. */
async function start(when) {
  const page = open(`http://localhost:${location.port}/`)
  const started = new Promise(resolve => {
    addEventListener('message', ({ source, data }) => source === page && resolve(data))
  })
  const version = await Promise.race([started, pause(longestMs)])
  if (!version) throw new Error(`A page stayed empty that was opened ${when}`)
  return { page, version }
}

async function update(keepsPage) {
  const next = await tell('/publish')
  const old = await start('before an update')
  await tell('/wait-for-install')
  if (!keepsPage) old.page.close()
  const opening = start('while a new version took over')
  await tell('/finish-install')
  const { page } = await opening
  const end = Date.now() + longestMs
  for (let shown = ''; shown !== next; ) {
    if (Date.now() > end) throw new Error(`Version ${shown} stays, although there is ${next}`)
    // The old version first ends its work.
    await pause(1000)
    const later = await start('after an update')
    shown = later.version
    later.page.close()
  }
  old.page.close()
  page.close()
}

try {
  const { page } = await start('for the first time')
  page.close()
  for (let count = 0; ; count++) await update(count % 2 === 1)
} catch ({ message }) {
  await tell(`/fail?${encodeURIComponent(message)}`)
}
