import { CardData, type Topic } from '../../model/records'
import type { Id } from '../../model/records/fields'
import { ask } from '../../remote'
import { databases } from '../sync/databases'
import { saveCards } from './refresh'
import { cardParentIds, loadChildTopics } from './topics'

const batchSize = 200

/** Brings all cards of a topic and of those inside it onto the device, or fails. */
export async function downloadTopic(topic: Topic, onPercent: (percent: number) => void) {
  await downloadCards((await loadChildTopics(topic)).flatMap(cardParentIds), onPercent)
}

/** Brings all cards below these topics of the content onto the device, or fails. */
export async function downloadCards(
  parentIds: readonly Id[],
  onPercent: (percent: number) => void = () => {},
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
    onPercent(Math.trunc(10 + (start * 90) / cards.length))
    await saveCards(cards.slice(start, start + batchSize))
  }
  // Last, so that a topic never lists cards that are still on their way.
  await databases().content.store(CardData).save(lists.result)
}
