import type { Id } from '../../model/fields'
import { type Card, CardData, type Topic } from '../../model/records'
import { among } from '../../storage/store'
import { ask } from '../ask'
import { databases } from '../databases'
import { saveCards } from './refresh'
import { cardParentIds, loadChildTopics } from './topics'

const batchSize = 200

/**
 * Brings all cards of a topic of the content onto the device, with those of the topics inside it. The
 * promise fails when they don't all get here; `onProgress` hears, from 0 to 1, how many are stored.
 */
export async function downloadTopic(
  topic: Topic,
  onProgress?: (part: number) => void,
): Promise<void> {
  const inside = await loadChildTopics(topic)
  await downloadCards([topic, ...inside].flatMap(cardParentIds), onProgress)
}

export async function downloadCards(
  parentIds: readonly Id[],
  onProgress: (part: number) => void = () => {},
): Promise<void> {
  const ids = [...new Set(parentIds)]
  if (!ids.length) return
  const [cards, lists] = await Promise.all([fetchCards(ids), ask('getCardIdsData', [ids])])
  for (let start = 0; start < cards.length; start += batchSize) {
    onProgress(start / cards.length)
    await saveCards(cards.slice(start, start + batchSize))
  }
  // Last, so that a topic never lists cards that are still on their way.
  await databases().content.store(CardData).save(lists.result)
  onProgress(1)
}

/** The cards under these parents that are newer than those here. */
async function fetchCards(parentIds: Id[]): Promise<Card[]> {
  const rows = await databases().content.query(
    `SELECT parentId, max(CAST(lastUpdate AS INTEGER)) AS newest FROM Card
     WHERE ${among('parentId')} GROUP BY parentId`,
    [parentIds],
  )
  const newest = new Map(rows.map(row => [String(row.parentId), Number(row.newest)]))
  const since = new Map(parentIds.map(id => [id, newest.get(id) ?? -1]))
  const { result } = await ask('getCardsOfParents', [parentIds, since, -1])
  return [...result.values()].flat()
}
