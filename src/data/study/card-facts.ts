import { type Card, CardStatistic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { network } from '../../device/network'
import { ask } from '../../remote'
import { among } from '../../storage/store'
import { learner } from '../learner/learner'
import { databases } from '../sync/databases'
import type { MarkName } from '../sync/waiting-change'
import { storeTopicProgress } from './stored-progress'

// What is known of a card besides its content: the learner's marks and note, and how all answered it.

export type CardMarks = Readonly<Record<MarkName, boolean>>

export async function loadMarks({ id, parentId }: Card): Promise<CardMarks> {
  const marks = await learner().boxes.marksOfCard(id!, parentId!)
  return {
    bookmarked: marks.cardBookmarks.includes(id!),
    ignored: marks.cardIgnores.includes(id!),
  }
}

export async function toggleMark(card: Card, mark: MarkName) {
  const { id, parentId, database } = card
  const isOtherTotal = await learner().boxes.toggle(mark, id!, parentId!, database)
  if (isOtherTotal) await storeTopicProgress([card.topicId ?? parentId!])
}

/** The note on this device, or else the service's. */
export async function loadNote(card: Card) {
  const latest = loadLatestNote(card)
  return (await learner().notes.ofCard(card.id!))?.noteContent ?? latest
}

/** The note after changes from other devices were fetched. */
export async function loadLatestNote({ id }: Card) {
  const { notes } = learner()
  await notes.refresh(id!).catch(console.warn)
  return (await notes.ofCard(id!))?.noteContent ?? ''
}

/** Cards that were already requested since the app started. These statistics are about all learners. */
const asked = new Set<Id>()

/** How all learners answered these cards, by card id. Offline, the stored statistics are returned. */
export async function loadCardStatistics(cards: readonly Card[]): Promise<Map<Id, CardStatistic>> {
  const cardIds = cards.map(({ id }) => id!)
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
