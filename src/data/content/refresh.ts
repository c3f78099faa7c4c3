import { EditionConfig } from '../../../shared/editions/config'
import { Card, CardData, Topic } from '../../../shared/records'
import { Status } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { fire } from '../../core/events'
import { session } from '../../core/session'
import { network } from '../../device/network'
import { ask } from '../../remote'
import { among } from '../../storage/store'
import { databases } from '../sync/databases'

/**
 * Asks the service for newer topics, stores them and then fires an event. Does nothing in editions
 * whose content is delivered with the app.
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

/** Stores what the service has changed among the topics in a folder, and returns it. */
export async function fetchTopics(parentId: Id): Promise<Topic[]> {
  const topics = databases().content.store(Topic)
  const since = await topics.newest('parentId = ?', [parentId])
  const { result } = await ask('getTopics', { ownerId: undefined, parentId, since })
  const known = await topics.load(among('id'), [result.map(({ id }) => id!)])
  const timeOf = new Map(known.map(({ id, lastUpdate }) => [id, lastUpdate]))
  const news = result.filter(({ id, lastUpdate, status }) =>
    status === Status.deleted ? timeOf.has(id) : timeOf.get(id) !== lastUpdate,
  )
  await saveTopics(news)
  return news
}

/** Stores topics from the service, and the lists of their cards if they have any. */
export function saveTopics(topics: readonly Topic[]): Promise<void> {
  const { content } = databases()
  const lists = topics.flatMap(({ cardDatas }) => [...cardDatas.values()])
  return content.write(content.store(Topic).saving(topics), content.store(CardData).saving(lists))
}

/**
 * Asks the service which of these cards were corrected or removed since they were downloaded. The
 * changes are stored for the next game; the current one doesn't wait for them.
 */
export function refreshCards(cards: readonly Card[]) {
  if (!cards.length || !network.isOnline) return
  fetchNewer(cards.flatMap(card => [card, ...card.childCards])).catch(error =>
    console.warn('Cards stay as they are:', error),
  )
}

async function fetchNewer(cards: readonly Card[]): Promise<void> {
  const timeOf = new Map(cards.map(({ id, lastUpdate = -1 }) => [id!, lastUpdate]))
  const since = Math.min(...timeOf.values())
  const { result } = await ask('getSpecificCardsById', {
    ids: [...timeOf.keys()],
    missingIds: [],
    since,
  })
  const news = [...result.values()].filter(({ id, lastUpdate }) => timeOf.get(id!) !== lastUpdate)
  const gone = news.filter(({ status }) => status !== Status.published)
  await saveCards(news.filter(({ status }) => status === Status.published))
  if (gone.length) await removeCards(gone)
}

/** Removes the cards from the lists and counts of their topics too. */
async function removeCards(cards: readonly Card[]): Promise<void> {
  const { content } = databases()
  const ids = new Set(cards.map(({ id }) => id!))
  const parentIds = [...new Set(cards.map(({ parentId }) => parentId!))]
  const lists = await content.store(CardData).load(among('id'), [parentIds])
  const shorter = lists.map(list =>
    CardData.copy(list, { cardIds: list.cardIds.filter(id => !ids.has(id)) }),
  )
  const lostIn = new Map(
    lists.map(({ id, cardIds }, index) => [id!, cardIds.length - shorter[index]!.cardIds.length]),
  )
  const topics = await content
    .store(Topic)
    .load(
      `${among('id')} OR EXISTS (SELECT 1 FROM json_each(childrentIds) WHERE ${among('value')})`,
      [parentIds, parentIds],
    )
  await content.write(
    content.store(Card).removing(among('id'), [[...ids]]),
    content.store(CardData).saving(shorter),
    content.store(Topic).saving(
      topics.map(topic => {
        const holders = new Set([topic.id!, ...topic.childIds])
        const lost = [...holders].reduce((sum, id) => sum + (lostIn.get(id) ?? 0), 0)
        return Topic.copy(topic, { totalCardNum: Math.max(topic.totalCardNum - lost, 0) })
      }),
    ),
  )
}

/** Stores cards from the service, including the questions of passages. */
export async function saveCards(cards: readonly Card[]): Promise<void> {
  if (!cards.length) return
  const { packCard } = await import('../../../shared/learning/pack-texts')
  const all = cards.flatMap(card => [card, ...card.childCards])
  await databases().content.store(Card).save(all.map(packCard))
}
