import type { Id } from '../../model/fields'
import { CardData, type Topic } from '../../model/records'
import { ask } from '../../remote'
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
  // All of them: what an earlier, broken download stored doesn't tell what it lacked.
  const since = new Map(ids.map(id => [id, -1]))
  const [found, lists] = await Promise.all([
    ask('getCardsOfParents', { parentIds: ids, since, limit: -1 }),
    ask('getCardIdsData', { topicIds: ids }),
  ])
  const cards = [...found.result.values()].flat()
  for (let start = 0; start < cards.length; start += batchSize) {
    onProgress(start / cards.length)
    await saveCards(cards.slice(start, start + batchSize))
  }
  // Last, so that a topic never lists cards that are still on their way.
  await databases().content.store(CardData).save(lists.result)
  onProgress(1)
}
