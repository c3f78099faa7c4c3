/*
 * Fills new databases in memory with one topic, its cards and a list of card ids for each child of
 * the topic, then makes them the app's databases and begins a guest session.
 */
import { Card, CardData, Topic } from '../../../shared/records'
import { beginAsGuest } from '../../core/session'
import { openMemoryDatabases } from '../../storage/memory'
import { useDatabases } from '../sync/databases'

/** Starts as a guest whose content is one topic with these cards. */
export async function openTopic(topic: Topic, cards: readonly Card[]) {
  const databases = await openMemoryDatabases()
  const { content } = databases
  const lists = topic.childIds.map(parentId => {
    // A card whose parent is not among the topic's children is stored, but is in no list.
    const own = cards.filter(card => card.parentId === parentId)
    return CardData.create({ id: parentId, parentId, cardIds: own.map(({ id }) => id!) })
  })
  await content.write(
    content.store(Topic).saving([topic]),
    content.store(Card).saving(cards),
    content.store(CardData).saving(lists),
  )
  useDatabases(databases)
  beginAsGuest('guest')
}
