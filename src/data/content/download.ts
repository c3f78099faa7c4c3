import { CardData, type Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { ask } from '../../remote'
import { databases } from '../sync/databases'
import { saveCards } from './refresh'
import { cardParentIds, loadChildTopics } from './topics'

const batchSize = 200

/** Downloads all cards of a topic and its subtopics. Throws when any are missing. */
export async function downloadTopic(topic: Topic, onPercent: (percent: number) => void) {
  const all = [topic, ...(await loadChildTopics(topic))]
  await downloadCards(all.flatMap(cardParentIds), onPercent)
}

/** Downloads all cards below these content topics. Throws when any are missing. */
export async function downloadCards(
  parentIds: readonly Id[],
  onPercent: (percent: number) => void = () => {},
): Promise<void> {
  const ids = [...new Set(parentIds)]
  if (!ids.length) return
  // -1 asks for all cards, since an interrupted download may have left any of them out.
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
  // The lists are saved last, so that no topic lists cards that aren't stored yet.
  await databases().content.store(CardData).save(lists.result)
}
