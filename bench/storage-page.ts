/*
 * Times the saving and loading of 10,000 cards in a browser page, through the app's store and
 * through a worker with bare SQLite, then the first reads after the page was hidden and shown
 * again. The worker's rows are converted beforehand, so that work isn't in its times.
 */
import { Card, UserSetting } from '../shared/records'
import { toRow } from '../shared/records/row'
import { openDatabases } from '../src/storage/testing/open-databases'
import { askWorker, compare, median, timeOf } from './bench'
import { makeCards } from './cards'

export async function measure() {
  const cards = makeCards(10_000)
  const rows = cards.map(card => toRow(Card, card))
  const { account, learner } = await openDatabases()
  const store = learner.store(Card)
  const ask = askWorker(
    new Worker(new URL('./storage-worker.ts', import.meta.url), { type: 'module' }),
  )

  // The worker answers even an empty list only once its database is open, which keeps the opening
  // out of the times.
  await ask([])
  const saving = await compare(
    () => ask(rows),
    () => store.save(cards),
  )
  const reading = await compare(
    () => ask('read'),
    () => store.load(),
  )
  const times: number[] = []
  for (let run = 0; run < 9; run++) {
    show(false)
    // Until the databases are closed.
    await new Promise(resolve => setTimeout(resolve, 500))
    show(true)
    times.push(
      await timeOf(() =>
        Promise.all([store.load('id = ?', ['1']), account.store(UserSetting).load()]),
      ),
    )
  }
  return { saving, reading, comingBack: median(times) }
}

/** What the browser does when the learner leaves the window or comes back. */
function show(isVisible: boolean) {
  // The property is redefined on each call, which fails unless it is configurable.
  Object.defineProperty(document, 'hidden', { configurable: true, value: !isVisible })
  document.dispatchEvent(new Event('visibilitychange'))
}
