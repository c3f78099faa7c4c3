import { laterThan } from '../../../shared/basics/merge'
import { newOwnId } from '../../../shared/basics/own-ids'
import {
  type CardDraft,
  type CardLanguages,
  correctionOf,
  languagesOf,
  languageTag,
  withDraft,
} from '../../../shared/learning/own-cards'
import { Card, Topic } from '../../../shared/records'
import { SourceCode, Status, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { displayName } from '../../core/session'
import { learner } from '../learner/learner'
import { Mutex } from '../sync/mutex'
import { ownContent } from './own'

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

/** Each new card comes before all others, so they are added one at a time. */
const adding = new Mutex()

/** Adds a card to one of the learner's topics, as its first one. */
export function addOwnCard(topic: Topic, card: Card, id = newOwnId()): Promise<Card> {
  const { owner, ownCards } = learner()
  return adding.runExclusive(async () => {
    const own = Card.copy(card, {
      ...languagesOf(topic, card),
      id,
      parentId: topic.id,
      userId: owner.userId,
      orderIndex: await placeBeforeAll(topic),
      lastUpdate: Date.now(),
    })
    owner.signal.throwIfAborted()
    await bringBack(topic)
    await ownCards.save(own)
    topic.totalCardNum++
    topic.childIds = [topic.id!]
    return { ...own, database: SourceCode.own }
  })
}

/** The first card of a topic has place 1, and the later ones 0, -1 and so on. */
async function placeBeforeAll({ id }: Topic): Promise<number> {
  const sql = 'SELECT min(orderIndex) AS first FROM Card WHERE parentId = ?'
  const [row] = await learner().owner.databases.learner.query(sql, [id])
  return Number(row?.first ?? 2) - 1
}

/** Whether this is the id of one of the learner's cards. */
export const isOwnCard = async (id?: Id): Promise<boolean> =>
  id !== undefined && (await learner().ownCards.load('id = ?', [id])).length > 0

/** If the topic was deleted on another device meanwhile, it comes back with the card that is saved in it. */
async function bringBack(topic: Topic): Promise<void> {
  const { ownTopics } = learner()
  const known = await ownTopics.load('id = ?', [topic.id])
  if (!known.length) {
    await ownTopics.save(Topic.copy(topic, { lastUpdate: laterThan(topic.lastUpdate) }))
  }
}

/** Corrects a card. What the learner hasn't touched stays as another device may have changed it meanwhile. */
export async function correctOwnCard(topic: Topic, card: Card, draft: CardDraft): Promise<void> {
  const { ownCards } = learner()
  await bringBack(topic)
  await ownCards.update(async () => {
    const [stored = card] = await ownContent.cards([card.id!])
    const corrected = withDraft(stored, correctionOf(stored, draft))
    return [Card.copy(corrected, { lastUpdate: laterThan(stored.lastUpdate) })]
  })
}

/** What the learner can change in a topic. */
export interface TopicChange {
  readonly name?: string
  /** Its cards get them as well. */
  readonly languages?: CardLanguages
  readonly status?: number
}

export async function changeOwnTopic(
  topic: Topic,
  { name, languages, status }: TopicChange,
): Promise<Topic> {
  const { ownCards, ownTopics } = learner()
  let changed = topic
  await ownTopics.update(async () => {
    // Another device may have changed the rest since the topic was shown.
    const [stored = topic] = await ownTopics.load('id = ?', [topic.id])
    changed = Topic.copy(stored, {
      name: name ?? stored.name,
      tag: languages ? languageTag(languages) : stored.tag,
      status: status ?? stored.status,
      lastUpdate: laterThan(stored.lastUpdate),
    })
    return [changed]
  })
  if (languages) await ownCards.speakAs(changed)
  return { ...topic, name: changed.name, tag: changed.tag, status: changed.status }
}

/** Deletes cards of the learner. Their progress stays, in case another device has corrected them later. */
export async function deleteOwnCards(cards: readonly Card[]): Promise<void> {
  const { ownCards } = learner()
  const deletedAt = (lastUpdate = -1) => ({
    status: Status.deleted,
    lastUpdate: laterThan(lastUpdate),
  })
  await ownCards.save(...cards.map(card => Card.copy(card, deletedAt(card.lastUpdate))))
}

/** Deletes a topic of the learner and everything in it. */
export async function deleteOwnTopic(topic: Topic): Promise<void> {
  const { ownCards, ownTopics } = learner()
  for (const child of await ownTopics.load('parentId = ?', [topic.id])) await deleteOwnTopic(child)
  await deleteOwnCards(await ownCards.load('parentId = ?', [topic.id]))
  const [stored = topic] = await ownTopics.load('id = ?', [topic.id])
  const lastUpdate = laterThan(stored.lastUpdate)
  await ownTopics.save(Topic.copy(stored, { status: Status.deleted, lastUpdate }))
}

/** Whether the service still lacks the topic, one of its cards or a change to them, and nothing is sending it. */
export async function isOnlyHere({ id }: Topic): Promise<boolean> {
  const { owner, ownCards, ownTopics } = learner()
  await Promise.all([ownTopics.rest(), ownCards.rest()])
  const sql = `SELECT 1 FROM Waiting WHERE userId = ? AND (kind = 'Topic' AND recordId = ?
    OR kind = 'Card' AND recordId IN (SELECT id FROM Card WHERE parentId = ?)) LIMIT 1`
  return (await owner.databases.learner.query(sql, [owner.userId, id, id])).length > 0
}
