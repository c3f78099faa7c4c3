import { Card } from '../shared/records'
import { toRow } from '../shared/records/row'
import { openDatabases } from '../src/storage/open'
import { askWorker, compare } from './bench'
import { makeCards } from './cards'

export async function measure() {
  const cards = makeCards(10_000)
  const rows = cards.map(card => toRow(Card, card))
  const store = (await openDatabases()).learner.store(Card)
  const ask = askWorker(
    new Worker(new URL('./storage-worker.ts', import.meta.url), { type: 'module' }),
  )

  await ask([])
  const saving = await compare(
    () => ask(rows),
    () => store.save(cards),
  )
  const reading = await compare(
    () => ask('read'),
    () => store.load(),
  )
  return { saving, reading }
}
