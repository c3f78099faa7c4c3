import { laterThan } from '../../../shared/basics/merge'
import { newOwnId } from '../../../shared/basics/own-ids'
import { type CardLanguages, languagesOf, languageTag } from '../../../shared/learning/own-cards'
import { Card, CardProgress, Topic } from '../../../shared/records'
import { SourceCode, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { displayName } from '../../core/session'
import { learner } from '../learner/learner'

/** Creates a topic of the learner. */
export async function createOwnTopic(
  name: string,
  parentId: Id,
  more: Partial<Topic> = {},
): Promise<Topic> {
  const { owner, ownTopics } = learner()
  const { appId, userId } = owner
  const topic = Topic.create({
    id: newOwnId(),
    type: TopicType.own,
    name,
    parentId,
    appId,
    userId,
    userName: displayName(),
    lastUpdate: Date.now(),
    ...more,
  })
  await ownTopics.save(topic)
  return { ...topic, database: SourceCode.own }
}

/** Adds a card at the end of one of the learner's topics. */
export async function addOwnCard(topic: Topic, card: Card): Promise<Card> {
  const { owner, ownCards } = learner()
  const own = Card.copy(card, {
    ...languagesOf(topic, card),
    id: newOwnId(),
    parentId: topic.id,
    userId: owner.userId,
    // Counted before the card is stored, so that the next one comes after it.
    orderIndex: ++topic.totalCardNum,
    lastUpdate: Date.now(),
  })
  try {
    await ownCards.save(own)
  } catch (error) {
    topic.totalCardNum--
    throw error
  }
  topic.childrentIds = [topic.id!]
  return { ...own, database: SourceCode.own }
}

/** Changes a topic's name and, if given, its languages. The topic's cards get the same languages. */
export async function changeOwnTopic(
  topic: Topic,
  { name, languages }: { name: string; languages?: CardLanguages },
): Promise<Topic> {
  const { ownCards, ownTopics } = learner()
  const changes = { name, tag: languages ? languageTag(languages) : topic.tag }
  await ownTopics.save(Topic.copy(topic, { ...changes, lastUpdate: laterThan(topic.lastUpdate) }))
  const next = { ...topic, ...changes }
  if (!languages) return next
  const cards = await ownCards.load('parentId = ?', [topic.id])
  const changed = (card: Card) =>
    Card.copy(card, { ...languages, lastUpdate: laterThan(card.lastUpdate) })
  await ownCards.save(...cards.map(changed))
  return next
}

/** Deletes cards of the learner, along with their due reviews. */
export async function deleteOwnCards(cards: readonly Card[]): Promise<void> {
  const { ownCards, progress } = learner()
  const known = await progress.ofCards(cards.map(({ id }) => id!))
  const deletedAt = (lastUpdate = -1) => ({ status: -1, lastUpdate: laterThan(lastUpdate) })
  await ownCards.save(...cards.map(card => Card.copy(card, deletedAt(card.lastUpdate))))
  await progress.save(
    ...[...known.values()].map(record =>
      CardProgress.copy(record, { reviewDate: 0, lastUpdate: laterThan(record.lastUpdate) }),
    ),
  )
}

/** Deletes a topic of the learner and everything in it. */
export async function deleteOwnTopic(topic: Topic): Promise<void> {
  const { ownCards, ownTopics } = learner()
  for (const child of await ownTopics.load('parentId = ?', [topic.id])) await deleteOwnTopic(child)
  await deleteOwnCards(await ownCards.load('parentId = ?', [topic.id]))
  const lastUpdate = laterThan(topic.lastUpdate)
  await ownTopics.save(Topic.copy(topic, { status: -1, lastUpdate }))
}

/** Whether the service still lacks the topic, one of its cards or a change to them, and nothing is sending it. */
export async function isOnlyHere({ id }: Topic): Promise<boolean> {
  const { owner, ownCards, ownTopics } = learner()
  await Promise.all([ownTopics.rest(), ownCards.rest()])
  const sql = `SELECT 1 FROM Waiting WHERE userId = ? AND (kind = 'Topic' AND recordId = ?
    OR kind = 'Card' AND recordId IN (SELECT id FROM Card WHERE parentId = ?)) LIMIT 1`
  return (await owner.databases.learner.query(sql, [owner.userId, id, id])).length > 0
}
