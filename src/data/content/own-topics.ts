import { displayName } from '../../core/session'
import { network } from '../../device/network'
import { isValidDate } from '../../model/basics/day'
import { newLocalId } from '../../model/basics/local-ids'
import { laterThan } from '../../model/basics/merge'
import { type CardLanguages, languagesOf, languageTag } from '../../model/learning/own-cards'
import { Card, CardProgress, Topic } from '../../model/records'
import { SourceCode, TopicType } from '../../model/records/codes'
import type { Id } from '../../model/records/fields'
import type { Reply } from '../../remote'
import { among } from '../../storage/store'
import { learner } from '../learner/learner'

/** Makes a topic of the learner's own. The service gives it its id; where it can't, a later upload does. */
export async function createOwnTopic(
  name: string,
  parentId: Id,
  more: Partial<Topic> = {},
): Promise<Topic> {
  const { owner, ownTopics } = learner()
  const { appId, userId } = owner
  const topic = Topic.create({
    id: newLocalId(),
    type: TopicType.own,
    name,
    parentId,
    appId,
    userId,
    userName: displayName(),
    lastUpdate: Date.now(),
    ...more,
  })
  const stored = (await sendNow(() => sendTopic(topic))) ?? topic
  await ownTopics.accept([stored])
  return { ...stored, database: SourceCode.own }
}

/** Adds a card to one of the learner's topics, behind its others. */
export async function addOwnCard(topic: Topic, card: Card): Promise<Card> {
  const { owner, ownCards } = learner()
  const local = Card.copy(card, {
    ...languagesOf(topic, card),
    id: newLocalId(),
    parentId: topic.id,
    userId: owner.userId,
    orderIndex: topic.totalCardNum + 1,
    lastUpdate: Date.now(),
  })
  const sent = isValidDate(topic.id) ? undefined : await sendNow(() => sendCard(local, topic.id!))
  const stored = sent ?? local
  await ownCards.accept([stored])
  topic.totalCardNum++
  topic.childrentIds = [topic.id!]
  return { ...stored, database: SourceCode.own }
}

/** Names a topic anew. Its cards are spoken as it says from now on. */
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

/** Deletes cards of the learner; they are due no more. */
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

/** Deletes a topic of the learner with all that lies in it. */
export async function deleteOwnTopic(topic: Topic): Promise<void> {
  const { ownCards, ownTopics } = learner()
  for (const child of await ownTopics.load('parentId = ?', [topic.id])) await deleteOwnTopic(child)
  await deleteOwnCards(await ownCards.load('parentId = ?', [topic.id]))
  const lastUpdate = laterThan(topic.lastUpdate)
  await ownTopics.save(Topic.copy(topic, { status: -1, lastUpdate }))
}

/** The topic's cards that the service doesn't know yet. */
export function cardsToUpload(topic: Topic): Promise<Card[]> {
  return learner()
    .ownCards.load('parentId = ?', [topic.id])
    .then(cards => cards.filter(({ id }) => isValidDate(id)))
}

/**
 * Whether the service seems to have what is only kept here: where its answer got lost, it tells of the
 * same later, and all is here twice until it is uploaded.
 */
export async function isHereTwice(topic: Topic): Promise<boolean> {
  const { ownCards, ownTopics } = learner()
  const known = ({ id }: Topic | Card) => !isValidDate(id)
  if (!known(topic)) return (await ownTopics.load('name = ?', [topic.name])).some(known)
  const cards = await ownCards.load('parentId = ?', [topic.id])
  const wordsOf = ({ backText, frontText }: Card) => JSON.stringify([frontText, backText])
  const there = new Set(cards.filter(known).map(wordsOf))
  return cards.some(card => !known(card) && there.has(wordsOf(card)))
}

/**
 * Brings a topic and its cards to the service if they were made without it, and gives them their new
 * ids wherever the device names them. Fails when the service doesn't take them; nothing changes then.
 */
export async function uploadOwnTopic(topic: Topic): Promise<Topic> {
  const cards = await cardsToUpload(topic)
  const isNew = isValidDate(topic.id)
  if (!isNew && !cards.length) return topic
  // Screens add numbers to it, while the request has to be what it may have been before.
  const [stored = topic] = await learner().ownTopics.load('id = ?', [topic.id])
  const sentTopic = isNew ? (await sendTopic(stored)).result : topic
  if (!sentTopic?.id) throw new Error('The service has not taken the topic')
  const sentCards = await Promise.all(
    cards.map(async (card): Promise<[Id, Card]> => {
      const { result } = await sendCard(card, sentTopic.id!)
      if (!result?.id) throw new Error('The service has not taken a card')
      return [card.id!, result]
    }),
  )
  await exchange(topic.id!, sentTopic, new Map(sentCards))
  return { ...topic, id: sentTopic.id, childrentIds: cards.length ? [sentTopic.id] : [] }
}

/** For what may wait: nothing when the service can't be reached, or doesn't know the learner. */
async function sendNow<T>(send: () => Promise<Reply<T>>): Promise<T | undefined> {
  if (!learner().owner.hasAccount || !network.isOnline) return undefined
  try {
    return (await send()).result
  } catch (error) {
    console.warn('Kept on the device for now:', error)
    return undefined
  }
}

/** The request has the name of what it carries, so an answer that got lost makes no second topic. */
const sendTopic = (topic: Topic) =>
  learner().owner.ask(
    'addNewTopicServer',
    { topic: Topic.copy(topic, { id: undefined }) },
    { request: `Topic ${topic.id} ${topic.lastUpdate}` },
  )

const sendCard = (card: Card, parentId: Id) =>
  learner().owner.ask(
    'addNewCardServer',
    { card: Card.copy(card, { id: undefined, parentId }) },
    { request: `Card ${card.id} ${card.lastUpdate}` },
  )

/** Puts the records of the service in the place of those made here, and moves all progress to them. */
async function exchange(oldId: Id, topic: Topic, cards: ReadonlyMap<Id, Card>): Promise<void> {
  const { boxes, histories, notes, owner, ownCards, ownTopics, progress, statistics, topics } =
    learner()
  const { learner: database } = owner.databases
  const newIds = new Map([...cards].map(([old, card]): [Id, Id] => [old, card.id!]))
  const ofTopic = oldId === topic.id ? [] : [topics, histories, statistics]
  if (ofTopic.length) newIds.set(oldId, topic.id!)
  // Where an answer got lost, the learner may have deleted what then seemed to be there twice.
  const alive = <T extends Topic | Card>(record: T): T => ({
    ...record,
    lastUpdate: laterThan(record.lastUpdate),
  })

  await owner.turns.take(async () => {
    const changes = await Promise.all([
      progress.following('cardId', newIds),
      notes.following('cardId', newIds),
      boxes.moving(oldId, topic.id!, newIds),
      ...ofTopic.map(table =>
        table.following(table === histories ? 'parentId' : 'topicId', newIds),
      ),
    ])
    owner.signal.throwIfAborted()
    const stale = [...newIds.keys()]
    await database.write(
      database.store(Topic).removing(among('id'), [stale]),
      ofTopic.length ? ownTopics.saving([alive(topic)]) : [],
      database.store(Card).removing(among('id'), [stale]),
      ownCards.saving([...cards.values()].map(alive)),
      ...changes,
    )
  })
  ownTopics.send()
  ownCards.send()
}
