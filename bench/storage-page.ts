import { Card } from '../src/model/records'
import { toRow } from '../src/model/row'
import { openDatabases } from '../src/storage/open'
import { compare } from './bench'
import { makeCards } from './cards'

export async function measure() {
  const cards = makeCards(10_000)
  const rows = cards.map(card => toRow(Card, card))
  const store = (await openDatabases()).learner.store(Card)
  const bare = new Worker(new URL('./storage-worker.ts', import.meta.url), { type: 'module' })
  const ask = (message: unknown) =>
    new Promise((resolve, reject) => {
      bare.onmessage = event => resolve(event.data)
      bare.onerror = event => reject(new Error(event.message))
      bare.postMessage(message)
    })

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
