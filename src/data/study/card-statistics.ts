import { CardStatistic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { network } from '../../device/network'
import { ask } from '../../remote'
import { among } from '../../storage/store'
import { databases } from '../sync/databases'

/** Cards that were already requested since the app started. These statistics are about all learners. */
const asked = new Set<Id>()

/** How all learners answered these cards, by card id. Offline, the stored statistics are returned. */
export async function loadCardStatistics(cardIds: readonly Id[]): Promise<Map<Id, CardStatistic>> {
  const store = databases().learner.store(CardStatistic)
  const unasked = cardIds.filter(id => !asked.has(id))
  if (unasked.length && network.isOnline) {
    try {
      const { result } = await ask('getCardStatistics', { cardIds: unasked })
      for (const id of unasked) asked.add(id)
      await store.save(result)
    } catch (error) {
      console.warn(error)
    }
  }
  const statistics = await store.load(among('id'), [cardIds])
  return new Map(statistics.map(statistic => [statistic.id!, statistic]))
}
