import { fire } from '../../core/events'
import { session } from '../../core/session'
import { network } from '../../device/network'
import { packCard } from '../../model/card-texts'
import { EditionConfig } from '../../model/edition'
import type { Id } from '../../model/fields'
import { Card, CardData, Topic } from '../../model/records'
import { ask } from '../../remote'
import { among } from '../../storage/store'
import { databases } from '../databases'

/**
 * Asks the service for topics that are newer than those here, and tells of them when they are stored.
 * An edition whose content comes with the app never asks.
 */
export function refreshTopics(parentId: Id) {
  if (EditionConfig.hasFixedTopics || !network.isOnline) return
  const { signal } = session()
  fetchTopics(parentId).then(
    topics => {
      if (topics.length && !signal.aborted) fire('OnUpdateTopicsEvent', { parentId, topics })
    },
    error => console.warn('Topics stay as they are:', error),
  )
}

async function fetchTopics(parentId: Id): Promise<Topic[]> {
  const topics = databases().content.store(Topic)
  const since = await topics.newest('parentId = ?', [parentId])
  const { result } = await ask('getTopics', { ownerId: undefined, parentId, since })
  const known = await topics.load(among('id'), [result.map(({ id }) => id!)])
  const timeOf = new Map(known.map(({ id, lastUpdate }) => [id, lastUpdate]))
  const news = result.filter(({ id, lastUpdate, status }) =>
    status === -1 ? timeOf.has(id) : timeOf.get(id) !== lastUpdate,
  )
  await saveTopics(news)
  return news
}

/** Stores topics of the service, with the lists of their cards where they have them. */
export function saveTopics(topics: readonly Topic[]): Promise<void> {
  const { content } = databases()
  const lists = topics.flatMap(({ cardDatas }) => [...cardDatas.values()])
  return content.write(content.store(Topic).saving(topics), content.store(CardData).saving(lists))
}

/** Stores cards of the service, with the questions of passages. */
export function saveCards(cards: readonly Card[]): Promise<void> {
  const all = cards.flatMap(card => [card, ...card.childCards])
  return databases().content.store(Card).save(all.map(packCard))
}
