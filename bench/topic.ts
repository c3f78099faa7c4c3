/*
 * Puts the same 5,000 cards into the app's databases and into a plain database behind a worker, so
 * that both can be given the same tasks. `openTopic` resolves after both are filled, and
 * `inserting` builds the statement and rows for the plain one.
 */
import { Card, CardData, Topic } from '../shared/records'
import { type RecordType, simpleName } from '../shared/records/record'
import { insertRow, toRow, type Value } from '../shared/records/row'
import { beginAsGuest } from '../src/core/session'
import { useDatabases } from '../src/data/sync/databases'
import { openDatabases } from '../src/storage/testing/open-databases'
import { askWorker } from './bench'
import { makeCards } from './cards'
import type { Job } from './data-worker'

export const parentId = '1600000000000000'
export const topicId = '1600000000000001'

/** Creates a guest with a topic of 5,000 cards, and a plain database with the same cards. */
export async function openTopic() {
  const databases = await openDatabases()
  useDatabases(databases)
  localStorage.setItem('deviceId', 'bench')
  beginAsGuest('bench')
  const bare = openBare()
  // All cards share one parent, the `CardData` record that lists their ids. That record is in turn
  // the topic's only child, so the chain is topic, list, cards.
  const cards = makeCards(5000).map(card => ({ ...card, parentId }))
  const cardIds = cards.map(({ id }) => id!)
  const topic = Topic.create({ id: topicId, childIds: [parentId], totalCardNum: 5000 })
  await databases.content.write(
    databases.content.store(Card).saving(cards),
    databases.content
      .store(CardData)
      .saving([CardData.create({ id: parentId, parentId, cardIds })]),
    databases.content.store(Topic).saving([topic]),
  )
  await bare({ write: [inserting(Card, cards)] })
  return { bare, cards, databases, topic }
}

/**
 * Statement and rows are made from the same type, since the values are bound by position. Another
 * `table` name puts the same kind of records elsewhere.
 */
export const inserting = (
  type: RecordType,
  records: readonly object[],
  table = simpleName(type),
): [string, Value[][]] => [insertRow(table, type), records.map(record => toRow(type, record))]

function openBare(): (job: Job) => Promise<unknown> {
  return askWorker(new Worker(new URL('./data-worker.ts', import.meta.url), { type: 'module' }))
}
